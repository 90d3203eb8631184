const STORAGE_KEY = "velmo.call.muted";

/** For the page that a reload makes of this one. The server may not have heard of it. */
export function rememberMuted(callId: string, muted: boolean): void {
  try {
    if (muted) sessionStorage.setItem(STORAGE_KEY, callId);
    else sessionStorage.removeItem(STORAGE_KEY);
  } catch {
    // Then the server's record has to do.
  }
}

export function wasMuted(callId: string): boolean {
  try {
    return sessionStorage.getItem(STORAGE_KEY) === callId;
  } catch {
    return false;
  }
}
