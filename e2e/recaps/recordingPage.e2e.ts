import { expect } from "vitest";
import type { CallConfig } from "../../client/records/call.ts";
import type { Conference } from "../../client/records/conference.ts";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { callerAs } from "../../platform/messenger/testClient.ts";
import { enterRoom, openBareCallPage } from "../harness/bareCallPage.ts";
import { test } from "../harness/fixtures.ts";

const { pavel, marina } = PEOPLE;
const MEDIA_WAIT = { timeout: 40_000 };
const DOT = { id: "dot", tool: "pen", color: "#17212b", width: 3, points: [{ x: 0.5, y: 0.5 }] };

test("a recorder films the room and its sheet, and is told when to begin and to end", async ({
  browser,
  openPerson,
  server,
}) => {
  Object.assign(server.settings, { vanishSeconds: 600, answersCalls: false });
  const [his, hers] = [callerAs(server, pavel), callerAs(server, marina)];
  const { config } = await his<{ config: CallConfig }>("GET /v1/calls/config");
  const url = config.livekit_url ?? "";
  type Answer = { conference: Conference };
  const { conference } = await his<Answer>(`POST /v1/conversations/${CHATS.launch.id}/conference/start`);
  const watcher = (await hers<Answer>(`POST /v1/conferences/${conference.id}/join`)).conference;
  const sheet = `POST /v1/conference-sessions/${conference.active_session_id}/whiteboard`;
  const speaker = await openBareCallPage(browser, server.origin);
  await enterRoom(speaker, { url, token: conference.join_token ?? "" });

  const { page } = await openPerson(null, { path: "/runtime-config.js" });
  const lines: string[] = [];
  const cues = () => lines.filter((line) => line.endsWith("_RECORDING"));
  page.on("console", (line) => lines.push(line.text()));
  const sockets: string[] = [];
  page.on("websocket", (socket) => sockets.push(socket.url()));
  await page.goto(`/lk-recording-view?${new URLSearchParams({ url, token: watcher.join_token ?? "" })}`);

  const picture = page.locator("[data-participant-identity] video");
  const isMoving = (video: HTMLVideoElement) => video.getVideoPlaybackQuality().totalVideoFrames > 2;
  await expect.poll(() => picture.evaluate(isMoving), MEDIA_WAIT).toBe(true);
  await expect.poll(cues).toEqual(["START_RECORDING"]);
  expect(await page.locator("[data-participant-identity]").innerText()).toContain(pavel.name);
  await page.getByRole("img", { name: "Микрофон включён" }).waitFor();
  // Only the media server is spoken to: the page has no session, and wants none.
  expect(new Set(sockets.map((address) => new URL(address).host))).toEqual(new Set([new URL(url).host]));
  expect(await page.evaluate(() => document.documentElement.translate)).toBe(false);

  await his(sheet);
  await his(`${sheet}/actions`, { operation_id: "first", action: { type: "add", mark: { ...DOT, author: pavel.id } } });
  await page.getByRole("img", { name: "Лист конференции" }).locator("polyline").waitFor({ state: "attached" });

  await his(`POST /v1/conferences/${conference.id}/end`);
  await expect.poll(cues, MEDIA_WAIT).toEqual(["START_RECORDING", "END_RECORDING"]);
  await speaker.close();
});
