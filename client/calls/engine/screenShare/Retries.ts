const DELAYS_MS = [500, 1500, 4000];

/** Three tries with growing pauses, one waiting at a time. */
export class Retries {
  attempts = 0;
  #timer: ReturnType<typeof setTimeout> | undefined;

  /** False when the tries are used up. */
  schedule(retry: () => void): boolean {
    if (this.#timer !== undefined) return true;
    const delay = DELAYS_MS[this.attempts];
    if (delay === undefined) return false;
    this.#timer = setTimeout(() => {
      this.#timer = undefined;
      this.attempts++;
      retry();
    }, delay);
    return true;
  }

  reset(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    this.attempts = 0;
  }
}
