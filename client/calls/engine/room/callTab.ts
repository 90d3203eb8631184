interface CallHold {
  /** Takes the call from the tab that has it, instead of waiting for that tab to leave or to close. */
  steal: boolean;
  held?: () => void;
  taken: () => void;
}

/** The tabs of a browser are one device, and one of them has the call. It is this one's until the signal. */
export function holdCallInTab(key: string, signal: AbortSignal, { steal, held, taken }: CallHold): void {
  const hold = () => {
    if (signal.aborted) return;
    held?.();
    return new Promise((release) => signal.addEventListener("abort", release, { once: true }));
  };
  navigator.locks?.request(key, steal ? { steal } : { signal }, hold).catch(() => signal.aborted || taken());
}
