/** How requests reach the session, which the core does not hold. */
export interface AuthRuntimeHandlers {
  getAccessToken(): string | null;
  /** The user's id and the device's id, joined by a colon. */
  getAccountIdentity?(): string | null;
  refreshAccessToken(): Promise<string>;
  /** A renewal has failed for good. Every request that waited for it reports this, so expect repeated calls. */
  onAuthFailure?(error: unknown): void;
}

let installed: AuthRuntimeHandlers | null = null;
let pendingRefresh: Promise<string> | null = null;
const changeListeners = new Set<() => void>();

export function authRuntime(): AuthRuntimeHandlers | null {
  return installed;
}

export function configureAuthRuntime(handlers?: AuthRuntimeHandlers | null): void {
  installed = handlers ?? null;
  pendingRefresh = null;
  for (const listener of changeListeners) listener();
}

/** For whoever keeps something on behalf of the installed account. */
export function onAuthRuntimeChange(listener: () => void): () => void {
  changeListeners.add(listener);
  return () => void changeListeners.delete(listener);
}

/** Refresh tokens rotate, so all who need a new access token at the same time share one renewal. */
export async function refreshAccessTokenOnce(): Promise<string> {
  if (!installed) throw new Error("Auth runtime handlers are not configured");
  if (pendingRefresh) return pendingRefresh;
  const refresh = installed.refreshAccessToken();
  pendingRefresh = refresh;
  try {
    return await refresh;
  } finally {
    if (pendingRefresh === refresh) pendingRefresh = null;
  }
}
