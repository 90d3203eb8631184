import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright";

export interface Work {
  /** Processor time of the main thread: script, style, layout, paint and garbage collection. */
  ms: number;
  layouts: number;
}

export type WorkMeter = (act: () => Promise<void> | void, lingerMs: number) => Promise<Work>;

/** Counts all that the page does from the start of `act` until `lingerMs` after its end, put-off work included. */
export async function createWorkMeter(page: Page): Promise<WorkMeter> {
  const session = await page.context().newCDPSession(page);
  // Thread time stands still while the thread waits for a processor, so a busy machine adds little.
  await session.send("Performance.enable", { timeDomain: "threadTicks" });

  async function read(): Promise<Work> {
    const { metrics } = await session.send("Performance.getMetrics");
    const counter = (wanted: string) => metrics.find(({ name }) => name === wanted)?.value ?? NaN;
    return {
      ms: (counter("TaskDuration") - counter("DevToolsCommandDuration")) * 1000,
      layouts: counter("LayoutCount"),
    };
  }

  return async (act, lingerMs) => {
    const before = await read();
    await act();
    await sleep(lingerMs);
    const after = await read();
    return { ms: after.ms - before.ms, layouts: after.layouts - before.layouts };
  };
}

/** Playwright's own connection to a page, which it shows to nobody. */
interface WatchedPage {
  _connection: {
    toImpl(page: unknown): { delegate: { _mainFrameSession: { _client: { send(method: string): Promise<void> } } } };
  };
}

/**
 * While somebody watches the network, Chromium decodes every answer a second time for them, which no user ever pays.
 * Playwright always does, and waits for no request of this page any more.
 */
export async function stopWatchingNetwork(page: Page): Promise<void> {
  const { _connection: connection } = page as unknown as WatchedPage;
  await connection.toImpl(page).delegate._mainFrameSession._client.send("Network.disable");
}
