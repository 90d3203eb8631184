/** A timer with a longer delay fires at once. */
export const MAX_TIMER_DELAY_MS = 2_147_483_647;

export const REFRESH_CANCELLED = "Refresh cancelled";

export function createRefreshCancelledError(): Error {
  return new DOMException(REFRESH_CANCELLED, "AbortError");
}

/** The signal's own reason, or an abort error with this message when it names none. */
export function abortReason(signal: AbortSignal, message: string): unknown {
  return signal.reason ?? new DOMException(message, "AbortError");
}

/** Stops waiting for the work when the signal fires. The work itself goes on. */
export function untilAborted<T>(work: Promise<T>, signal: AbortSignal | undefined, message: string): Promise<T> {
  if (!signal) return work;
  return new Promise((resolve, reject) => {
    const leave = () => reject(abortReason(signal, message));
    if (signal.aborted) leave();
    signal.addEventListener("abort", leave, { once: true });
    void work.then(resolve, reject).finally(() => signal.removeEventListener("abort", leave));
  });
}

export function abortableDelay(ms: number, signal?: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    if (signal?.aborted) return reject(signal.reason ?? createRefreshCancelledError());
    const timer = setTimeout(finish, Math.min(ms, MAX_TIMER_DELAY_MS));
    signal?.addEventListener("abort", finish);

    function finish() {
      clearTimeout(timer);
      signal?.removeEventListener("abort", finish);
      if (signal?.aborted) reject(signal.reason ?? createRefreshCancelledError());
      else resolve();
    }
  });
}
