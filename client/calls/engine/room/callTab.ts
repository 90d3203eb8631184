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
  navigator.locks?.request(key, steal ? { steal } : { signal }, hold).catch((error: unknown) => {
    if (signal.aborted) return;
    if (error instanceof DOMException && error.name === "AbortError") taken();
    // A browser that keeps nothing of a page refuses it every time.
    else console.warn("[call] the tabs cannot agree on one", error);
  });
}
