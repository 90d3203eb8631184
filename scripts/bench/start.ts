import assert from "node:assert/strict";
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import type { MessengerServer } from "../../platform/messenger/server.ts";
import { takeTurns, type Figure, type Sampler, type Stage } from "./measurement.ts";
import { openChat, openWorkplace } from "./workplace.ts";

const CHATS = 5000;
const LIST_REQUEST = "GET /v1/conversations";
const PATIENCE_MS = 60_000;
/** Lets the new tab's process come up before the navigation that is timed. */
const TAB_WARM_UP_MS = 300;

/**
 * From the navigation to the painted list, in a new tab of a profile that has been here before. The server has its
 * answer ready. The floor is a fixed page that loads the same script, fetches and parses the list, and paints the HTML
 * that the messenger ends up with.
 */
export async function measureStart(stage: Stage): Promise<Figure> {
  // The saved messages are a chat of the list too.
  await using workplace = await openWorkplace(stage, { chats: CHATS - 1, histories: [80] });
  const { server } = workplace;
  await server.request(PEOPLE.pavel.id, "PUT /v1/conversations/saved");
  server.faults.prepare(LIST_REQUEST, await server.request(PEOPLE.pavel.id, LIST_REQUEST));

  const index = readFileSync(join(stage.clientDir, "index.html"), "utf8");
  // Before the page's policy, which would not let it run.
  const withScript = (html: string, script: string) => html.replace(/<meta charset[^>]*>/, (tag) => tag + script);
  const messengerPage = "timed-start.html";
  writeFileSync(join(stage.clientDir, messengerPage), withScript(index, timer(awaitList, CHATS)));

  const { page } = await workplace.newWindow();
  await page.goto(messengerPage);
  await page.waitForFunction(() => location.hash !== "");
  const html = await page.locator("#root").innerHTML();
  // The list that was waited for is one that can be used.
  await openChat(page, 0);
  await page.close();

  const script = /<script type="module"[^>]* src="([^"]+)"><\/script>/.exec(index);
  assert(script?.[1], "The page names no script");
  const fixedPage = "timed-fixed-page.html";
  const fixedStart = timer(paintFinishedList, { script: script[1], html, chats: CHATS });
  const preload = `<link rel="modulepreload" crossorigin href="${script[1]}">`;
  writeFileSync(join(stage.clientDir, fixedPage), withScript(index.replace(script[0], preload), fixedStart));

  await using value = await openUnwatchedProfile(stage, server, messengerPage);
  await using floor = await openUnwatchedProfile(stage, server, fixedPage);
  const figure = await takeTurns({ value: value.timeStart, floor: floor.timeStart }, { warmUp: 2, counted: 13 });
  return { ...figure, note: "the floor compiles the script, but neither runs it nor signs in" };
}

/**
 * No debugger is attached to these tabs: it would keep a copy of every answer, which for this list takes a sixth of
 * the whole start. So they are only told where to go, and give their time back in their address.
 */
async function openUnwatchedProfile({ browser, clientDir }: Stage, server: MessengerServer, file: string) {
  const devTools = await browser.newBrowserCDPSession();
  const { browserContextId } = await devTools.send("Target.createBrowserContext");
  const entrance = `before-${file}`;
  const entering = call(enter, { session: server.mintSession(PEOPLE.pavel.id), file, afterMs: TAB_WARM_UP_MS });
  writeFileSync(join(clientDir, entrance), `<!doctype html><meta charset="utf-8"><script>${entering}</script>`);

  const timeStart: Sampler = async () => {
    const tab = { url: `${server.origin}/${entrance}`, browserContextId, newWindow: true, width: 1280, height: 890 };
    const { targetId } = await devTools.send("Target.createTarget", tab);
    const deadline = Date.now() + PATIENCE_MS;
    let address = "";
    while (!address.includes("#") && Date.now() < deadline) {
      await sleep(100);
      address = (await devTools.send("Target.getTargetInfo", { targetId })).targetInfo.url;
    }
    await devTools.send("Target.closeTarget", { targetId });
    return reportedTime(address);
  };
  const dispose = async () => void (await devTools.send("Target.disposeBrowserContext", { browserContextId }));
  return { timeStart, [Symbol.asyncDispose]: dispose };
}

function reportedTime(address: string): number {
  const report = decodeURIComponent(new URL(address).hash.slice(1));
  assert(Number(report) > 0, `The page did not get ready: ${report || address}`);
  return Number(report);
}

/** A script that waits for `work` and then puts the time since the navigation, or the failure, into the address. */
function timer<Input>(work: (input: Input) => Promise<void>, input: Input): string {
  return `<script>${call(work, input)}.then(() => performance.now(), String).then((end) => (location.hash = end))</script>`;
}

function call<Input>(run: (input: Input) => unknown, input: Input): string {
  return `(${run.toString()})(${JSON.stringify(input)})`;
}

/** Runs in the page before the timed one. */
function enter({
  session,
  file,
  afterMs,
}: {
  session: { currentDevice?: { device_id?: string } };
  file: string;
  afterMs: number;
}) {
  localStorage["velmo.auth.session"] ??= JSON.stringify(session);
  localStorage["velmo.device.id"] ??= session.currentDevice?.device_id;
  setTimeout(() => location.replace(file), afterMs);
}

/** The only script that runs in the fixed page. Ends with the first frame that has the list. */
async function paintFinishedList({ script, html, chats }: { script: string; html: string; chats: number }) {
  await new Promise((resolve) => addEventListener("DOMContentLoaded", resolve));
  await new Promise((onload, onerror) => {
    const link = { rel: "modulepreload", crossOrigin: "", href: script, onload, onerror };
    document.head.append(Object.assign(document.createElement("link"), link));
  });
  const { conversations } = (await (await fetch("/api/v1/conversations")).json()) as { conversations: unknown[] };
  if (conversations.length !== chats) throw new Error("The list is not whole");
  Object.assign(document.getElementById("root") ?? {}, { innerHTML: html });
  await new Promise(requestAnimationFrame);
  await scheduler.postTask(() => {}, { priority: "user-blocking" });
}

/** Runs in the messenger's page, before its own scripts. Ends with the first frame that has the whole list. */
async function awaitList(chats: number): Promise<void> {
  await new Promise<void>((resolve) => {
    const observer = new MutationObserver(() => {
      if (document.querySelector(".chatList li")?.ariaSetSize !== String(chats)) return;
      observer.disconnect();
      resolve();
    });
    observer.observe(document, { childList: true, subtree: true, attributeFilter: ["aria-setsize"] });
  });
  await new Promise(requestAnimationFrame);
  await scheduler.postTask(() => {}, { priority: "user-blocking" });
}
