import { untilAborted } from "../scheduling/abortableDelay.ts";

export type AbortableTask<Result> = (signal: AbortSignal) => Promise<Result>;

/** One piece of work that several readers wait for. Any of them may leave; the last one to leave aborts it. */
export class SharedRun<Result = unknown> {
  readonly result: Promise<Result>;
  private readonly controller = new AbortController();
  private readers = 0;

  /** The task starts only after the creating call has returned, so that the run can be registered first. */
  constructor(task: AbortableTask<Result>) {
    const { signal } = this.controller;
    this.result = Promise.resolve().then(() => {
      signal.throwIfAborted();
      return task(signal);
    });
  }

  /** An aborted run must not be joined. */
  get aborted(): boolean {
    return this.controller.signal.aborted;
  }

  async join(signal: AbortSignal | undefined, cancelledMessage: string): Promise<Result> {
    this.readers += 1;
    const leave = () => {
      if (--this.readers === 0) this.abort();
    };
    signal?.addEventListener("abort", leave, { once: true });
    try {
      return await untilAborted(this.result, signal, cancelledMessage);
    } finally {
      signal?.removeEventListener("abort", leave);
    }
  }

  /** Runs before any reader hears of the outcome, provided it was asked for before they joined. */
  whenSettled(callback: () => void): void {
    void this.result.then(callback, callback);
  }

  abort(): void {
    this.controller.abort();
  }
}
