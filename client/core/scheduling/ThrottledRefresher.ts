import { runScheduled } from "./runScheduled.ts";

const AFTER_REQUEST_MS = 1000;
const AFTER_REFRESH_MS = 5000;

/** One refresh at a time, at least a second after it was asked for and five seconds after the last one ended. */
export class ThrottledRefresher {
  private readonly refresh: (signal: AbortSignal) => unknown;
  private readonly life = new AbortController();
  private timer: ReturnType<typeof setTimeout> | undefined;
  private busy = false;
  private pending = false;
  private endedAt = -Infinity;

  constructor(refresh: (signal: AbortSignal) => unknown) {
    this.refresh = refresh;
  }

  request(): void {
    this.pending = true;
    this.schedule();
  }

  dispose(): void {
    this.life.abort();
    clearTimeout(this.timer);
  }

  private schedule(): void {
    if (this.busy || !this.pending || this.life.signal.aborted) return;
    this.busy = true;
    const delay = Math.max(AFTER_REQUEST_MS, this.endedAt + AFTER_REFRESH_MS - performance.now());
    this.timer = setTimeout(() => void this.flush(), delay);
  }

  private async flush(): Promise<void> {
    this.pending = false;
    await runScheduled(() => this.refresh(this.life.signal));
    this.endedAt = performance.now();
    this.busy = false;
    this.schedule();
  }
}
