/** Runs a step whenever its inputs differ from those of its last run, and aborts that run first. */
export class Reaction {
  #inputs: readonly unknown[] | null = null;
  #running: AbortController | null = null;

  to(inputs: readonly unknown[], step: (signal: AbortSignal) => unknown): void {
    const last = this.#inputs;
    if (last && inputs.every((input, index) => Object.is(input, last[index]))) return;
    this.#inputs = inputs;
    this.#running?.abort();
    this.#running = new AbortController();
    void step(this.#running.signal);
  }
}

export function after(ms: number, signal: AbortSignal, task: () => unknown): void {
  if (signal.aborted) return;
  const cancel = () => clearTimeout(timer);
  const timer = setTimeout(() => {
    signal.removeEventListener("abort", cancel);
    task();
  }, ms);
  signal.addEventListener("abort", cancel, { once: true });
}

export function every(ms: number, signal: AbortSignal, task: () => unknown): void {
  if (signal.aborted) return;
  const timer = setInterval(task, ms);
  signal.addEventListener("abort", () => clearInterval(timer), { once: true });
}
