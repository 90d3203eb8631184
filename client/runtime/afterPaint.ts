/** A window that is hidden meanwhile paints nothing. */
const LONGEST_WAIT_MS = 100;

/** Resolves once the next frame is drawn: for work, such as starting a request, that the frame has no need of. */
export function afterPaint(): Promise<void> {
  if (globalThis.document?.visibilityState !== "visible") return Promise.resolve();
  return new Promise((resolve) => {
    setTimeout(resolve, LONGEST_WAIT_MS);
    requestAnimationFrame(() => setTimeout(resolve));
  });
}
