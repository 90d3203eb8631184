// The local API bridge: a small request beside a bare forwarding proxy, a file beside the way straight to the server.
// Page, host, proxy and server are processes of their own.
// The host calls the server through the stand-in's network stack, so the real shell's figures will differ.
import { type ChildProcess, fork } from "node:child_process";
import { once } from "node:events";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { startChromium } from "../../platform/electron/chromium/chromiumProcess.ts";
import { startHostUnderTest } from "../../platform/electron/testing/hostUnderTest.ts";
import { buildHost } from "../buildHost.ts";
import { hostEnvironment } from "../desktop.ts";
import { type Figure, type Rounds, takeTurns } from "./measurement.ts";

type Transfer = { url: string; megabytes?: number; stallMs?: number };
type Timer = (work: (transfer: Transfer) => Promise<number>, transfer: Transfer) => Promise<number>;

const FILE_MEGABYTES = 100;
const START_WAIT_MS = 60_000;

export async function measureBridge(clientDir: string): Promise<Record<string, Figure & { ratio: number }>> {
  await using stage = new AsyncDisposableStack();
  const scratch = stage.adopt(await mkdtemp(join(tmpdir(), "velmo-bridge-")), (dir) =>
    rm(dir, { recursive: true, maxRetries: 5 }),
  );
  const run = (script: string, ...argv: string[]) =>
    stage.adopt(fork(join(import.meta.dirname, script), argv), (child) => void child.kill());
  const server = run("bridgeServer.ts");
  const port = await nextWord(server);
  const proxyOrigin = `http://127.0.0.1:${await nextWord(run("bareProxy.ts", port))}`;
  // The page has another origin than the server, so that both ways are cross-origin calls.
  const [serverOrigin, pageOrigin] = [`http://127.0.0.1:${port}`, `http://localhost:${port}`];

  const { main } = await buildHost({ shell: "stand-in", outDir: join(scratch, "app"), clientDir });
  const env = { ...hostEnvironment(serverOrigin, join(scratch, "profile")), VELMO_DESKTOP_DEV_SERVER_URL: pageOrigin };
  const host = stage.adopt(startHostUnderTest(main, env), ({ stop }) => stop());
  const bridge = await nextWord(server);
  const time = await openPlainPage(stage, join(scratch, "browser"), pageOrigin);

  const compare = (
    work: Parameters<Timer>[0],
    floorOrigin: string,
    path: string,
    rounds: Rounds,
    megabytes?: number,
  ) => {
    const through = (base: string) => () => time(work, { url: base + path, megabytes });
    return takeTurns({ value: through(bridge), floor: through(floorOrigin) }, rounds);
  };
  const small = await compare(timeSmallRequests, proxyOrigin, "/v1/small", { warmUp: 25, counted: 50 });
  const download = await compare(timeDownload, serverOrigin, "/v1/file", { warmUp: 3, counted: 31 }, FILE_MEGABYTES);

  const peakMegabytes = async () => (await host.controls.peakMemory()) / 1e6;
  const floor = await peakMegabytes();
  // A reader that stalls shows whether the bridge holds the server back or piles the file up.
  await time(timeDownload, { url: `${bridge}/v1/file`, megabytes: 10 * FILE_MEGABYTES, stallMs: 2000 });
  const memory = { value: await peakMegabytes(), floor };

  return {
    bridge: figure(small, "1 kB of JSON from a server that does no work, beside a bare proxy"),
    bridgeDownload: figure(download, `${FILE_MEGABYTES} MB`),
    bridgeMemory: figure(memory, "the host's peak with a file of 1,000 MB beside 100 MB"),
  };
}

async function nextWord(child: ChildProcess): Promise<string> {
  return String((await once(child, "message", { signal: AbortSignal.timeout(START_WAIT_MS) }))[0]);
}

function figure({ value, floor }: Figure, note: string) {
  return { value, floor, ratio: value / floor, note };
}

/** Neither a window of the stand-in nor one of Playwright: both watch every request, which would flatter the ratio. */
async function openPlainPage(stage: AsyncDisposableStack, profileDir: string, url: string): Promise<Timer> {
  const switches = ["--headless", "--no-startup-window", `--user-data-dir=${profileDir}`];
  const { devTools } = stage.adopt(startChromium(switches), ({ close }) => close());
  const { targetId } = await devTools.send("Target.createTarget", { url: "about:blank" });
  const page = devTools.session((await devTools.send("Target.attachToTarget", { targetId, flatten: true })).sessionId);
  await page.send("Page.navigate", { url });
  return async (work, transfer) => {
    const expression = `(${work})(${JSON.stringify(transfer)})`;
    const { result, exceptionDetails } = await page.send("Runtime.evaluate", { expression, awaitPromise: true });
    if (exceptionDetails) throw new Error(result.description);
    return result.value;
  };
}

// These two run in the page.

/** Twenty in a row, since the page's clock is too coarse for one. */
async function timeSmallRequests({ url }: Transfer): Promise<number> {
  const start = performance.now();
  for (let count = 0; count < 20; count++) {
    const { items } = await (await fetch(url, { headers: { authorization: "Bearer token" } })).json();
    if (!items) throw new Error("The reply is not the server's");
  }
  return (performance.now() - start) / 20;
}

async function timeDownload({ url, megabytes = 0, stallMs }: Transfer): Promise<number> {
  const start = performance.now();
  const { body } = await fetch(`${url}?megabytes=${megabytes}`);
  if (stallMs) await new Promise((resolve) => setTimeout(resolve, stallMs));
  let bytes = 0;
  for await (const chunk of body ?? []) bytes += chunk.length;
  if (bytes !== megabytes * 1e6) throw new Error(`Only ${bytes} bytes came`);
  return performance.now() - start;
}
