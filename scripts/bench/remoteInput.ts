// One participant's mouse button on its way to another's computer: sealed in the page, through the media room, the
// sharer's page and the bridge, opened by the host and handed to the input program.
import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright";
import { enterRoom, openBareCallPage } from "../../e2e/harness/bareCallPage.ts";
import { openPerson } from "../../e2e/harness/browser.ts";
import { INVOKE_CHANNELS } from "../../host/bridge/channels.ts";
import type { CallConfig } from "../../client/records/call.ts";
import type { Conference } from "../../client/records/conference.ts";
import { type HostUnderTest, startHostUnderTest } from "../../platform/electron/testing/hostUnderTest.ts";
import { wallClock } from "../../platform/electron/testing/wallClock.ts";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { type MessengerServer, startMessengerServer } from "../../platform/messenger/server.ts";
import { callerAs } from "../../platform/messenger/testClient.ts";
import { buildHost } from "../buildHost.ts";
import { hostEnvironment } from "../desktop.ts";
import { findWindow, openMessenger, until } from "./desktopWindow.ts";
import { type Figure, type Sampler, type Stage, takeTurns } from "./measurement.ts";

/**
 * Functions given to evaluate are type-checked here but run in the page, so the globals they use
 * there are declared for both sides. Each sampler's setup installs timeOf before the first turn;
 * pressedAt is written by a pointer listener in the page.
 */
declare global {
  var timeOf: typeof wallClock;
  var pressedAt: number;
}

const { pavel, marina } = PEOPLE;
/** What a press takes when it is sealed. */
const PACKET_BYTES = 420;
/**
 * The bare floor goes through this channel too, and the host notes when its requests come in.
 */
const PACKET_CHANNEL = INVOKE_CHANNELS.remoteControlPacket;
const WAIT_MS = 60_000;

/**
 * Value and floor are each a difference between moments noted in two processes, so the subtraction
 * holds only if both ends are on one clock; timeOf converts the page's end. Each path has a server
 * and a host of its own, and both are fully set up before takeTurns asks for the first sample.
 */
export async function measureRemoteInput(stage: Stage): Promise<Figure> {
  await using things = new AsyncDisposableStack();
  // The stack disposes in reverse order, so this directory, adopted first, goes last, after the
  // hosts that are given places inside it have stopped.
  const scratch = things.adopt(await mkdtemp(join(tmpdir(), "velmo-input-")), (dir) =>
    rm(dir, { recursive: true, maxRetries: 5 }),
  );
  const arrivals = join(scratch, "arrivals");
  const { appDir, main } = await buildHost({
    shell: "stand-in",
    outDir: join(scratch, "app"),
    clientDir: stage.clientDir,
  });
  const program = join(appDir, `input-helper/${process.platform}-${process.arch}/velmo-input`);
  const recorder = join(import.meta.dirname, "inputRecorder.ts");
  // The built app's input program becomes a script that runs the recorder and tells it where to
  // write. With exec the recorder takes over the process that was started, so no shell stays in
  // between. Writing over an existing file keeps its mode, while a new one would get no execute
  // bit.
  await writeFile(program, `#!/bin/sh\nexec "${process.execPath}" "${recorder}" "${arrivals}"\n`);

  async function openHost(server: MessengerServer, name: string, env: Record<string, string> = {}) {
    // The extra variables are spread last so that they win over the defaults, as the bare host
    // needs for its page.
    const environment = { ...hostEnvironment(server.origin, join(scratch, name)), ...env };
    return things.adopt(startHostUnderTest(main, environment), ({ stop }) => stop());
  }

  const openServer = async () =>
    things.adopt(await startMessengerServer({ clientDir: stage.clientDir, answers: false }), (server) =>
      server.close(),
    );
  const servers = [await openServer(), await openServer()] as const;
  const value = await pressInMessenger(stage, servers[0], await openHost(servers[0], "messenger"), arrivals);
  // The bare host's window is told to open this address and is then found by it.
  const plainPage = `${servers[1].origin}/.well-known/none`;
  const bareHost = await openHost(servers[1], "bare", { VELMO_DESKTOP_DEV_SERVER_URL: plainPage });
  const floor = await sendBarely(stage, servers[1], bareHost, await findWindow(bareHost, plainPage));
  const figure = await takeTurns({ value, floor }, { warmUp: 20, counted: 101 });
  return { ...figure, note: "the floor ends at the host" };
}

async function pressInMessenger(
  { browser }: Stage,
  server: MessengerServer,
  host: HostUnderTest,
  arrivals: string,
): Promise<Sampler> {
  const sharer = await openMessenger(host, server, pavel);
  await sharer.locator(".chatRow").filter({ hasText: CHATS.launch.title }).first().click();
  await sharer.getByRole("button", { name: "Начать конференцию" }).click();
  await sharer.getByText("1 в звонке", { exact: true }).waitFor();
  await sharer.locator(".callTitle .spinner").waitFor({ state: "detached" });
  await sharer.locator(".callStage").hover();
  await sharer.getByRole("button", { name: "Показ экрана" }).click();
  const picker = await findWindow(host, encodeURIComponent("Что показать?"));
  // The click waits for a timer so that evaluate has returned before it happens. A window that
  // closes on the click would otherwise take the page away in the middle of the call.
  await picker
    .getByRole("button", { name: "Экран 1" })
    .evaluate((button: HTMLElement) => setTimeout(() => button.click()));

  const { page } = await openPerson(browser, server, marina, { viewport: { width: 1440, height: 900 } });
  await page.getByRole("alert").getByRole("button", { name: "Войти" }).click();
  await page.getByRole("button", { name: "Запросить управление" }).click({ timeout: WAIT_MS });
  const question = await findWindow(host, encodeURIComponent("Разрешить"));
  await question
    .getByRole("link", { name: "Разрешить" })
    .evaluate((link: HTMLElement) => setTimeout(() => link.click()));
  // Control has to be granted before this element can be clicked, hence the long timeout. The
  // click also leaves the pointer over it, and the later presses fall there, since the sampler
  // never moves the mouse.
  await page.getByRole("textbox", { name: "Управление удалённым экраном" }).click({ timeout: WAIT_MS });

  // The function goes over as its source text, so it can use nothing from the module that it was
  // written in.
  await page.evaluate(`globalThis.timeOf = ${wallClock}`);
  await page.evaluate(() => {
    const note = () => void (globalThis.pressedAt = performance.now());
    // Capturing on the window comes before the handlers of the elements inside, so their work
    // counts as part of the press's journey.
    addEventListener("pointerdown", note, { capture: true });
  });
  const read = async () => (await readFile(arrivals, "utf8")).trim().split("\n").map(Number);
  return async () => {
    const before = (await read()).length;
    await page.mouse.down();
    // Polling only decides when to look. The moment that counts is the one written in the file, so
    // the polling interval adds nothing to the result.
    await until(async () => (await read()).length > before);
    await page.mouse.up();
    return ((await read()).at(-1) ?? NaN) - (await page.evaluate(() => timeOf(pressedAt)));
  };
}

async function sendBarely(
  { browser }: Stage,
  server: MessengerServer,
  host: HostUnderTest,
  sharer: Page,
): Promise<Sampler> {
  const [his, hers] = [callerAs(server, pavel), callerAs(server, marina)];
  const { config } = await his<{ config: CallConfig }>("GET /v1/calls/config");
  // The start has to come first, because its answer holds the id that the other person joins by.
  const call = await his<{ conference: Conference }>(`POST /v1/conversations/${CHATS.launch.id}/conference/start`);
  const visit = await hers<{ conference: Conference }>(`POST /v1/conferences/${call.conference.id}/join`);
  const page = await openBareCallPage(browser, server.origin);
  // A classic script tag cannot run the ES module build, so the path is turned into that of the
  // UMD build beside it, which puts the library in a global.
  await sharer.addScriptTag({
    path: new URL(import.meta.resolve("livekit-client")).pathname.replace(".esm.mjs", ".umd.js"),
  });
  const url = config.livekit_url ?? "";
  await enterRoom(sharer, { url, token: call.conference.join_token ?? "", publishes: false });
  await enterRoom(page, { url, token: visit.conference.join_token ?? "", publishes: false });
  await sharer.evaluate(() => {
    bareRoom.on("dataReceived", (payload, from) => {
      // The payload arrives as a typed array and is copied into a plain one for the bridge.
      void velmoDesktop?.remoteControlPacket({ sender: from?.identity ?? "", bytes: [...payload] });
    });
  });
  const to = await sharer.evaluate(() => bareRoom.localParticipant.identity);
  await page.evaluate(`globalThis.timeOf = ${wallClock}`);
  // Noting begins before the first packet, since each turn knows its own packet by the list
  // growing past its earlier length.
  await host.controls.noteRequests(PACKET_CHANNEL);
  return async () => {
    const before = (await host.controls.requestTimes()).length;
    // The start is read inside the page just before the publish, so the driver's own way to the
    // page is left out and the publish is included.
    const sentAt = await page.evaluate(
      async ([identity, length]) => {
        const start = performance.now();
        const options = { reliable: true, topic: "bench", destinationIdentities: [identity] };
        await bareRoom.localParticipant.publishData(new Uint8Array(length).fill(120), options);
        return timeOf(start);
      },
      [to, PACKET_BYTES] as const,
    );
    await until(async () => (await host.controls.requestTimes()).length > before);
    return ((await host.controls.requestTimes()).at(-1) ?? NaN) - sentAt;
  };
}
