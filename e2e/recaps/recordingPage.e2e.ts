import { expect } from "vitest";
import type { Call, CallConfig } from "../../client/records/call.ts";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { callerAs } from "../../platform/messenger/testClient.ts";
import { enterRoom, openBareCallPage } from "../harness/bareCallPage.ts";
import { test } from "../harness/fixtures.ts";

const { pavel, marina } = PEOPLE;
const MEDIA_WAIT = { timeout: 40_000 };

test("a recorder films who is in the room, and is told when to begin and to end", async ({
  browser,
  openPerson,
  server,
}) => {
  server.settings.vanishSeconds = 600;
  const asPavel = callerAs(server, pavel);
  const { config } = await asPavel<{ config: CallConfig }>("GET /v1/calls/config");
  const url = config.livekit_url ?? "";
  const body = { conversation_id: CHATS.pavelMarina.id, kind: "video" };
  const { id, join_token = "" } = (await asPavel<{ call: Call }>("POST /v1/calls", body)).call;
  const answered = await callerAs(server, marina)<{ call: Call }>(`POST /v1/calls/${id}/answer`);
  const speaker = await openBareCallPage(browser, server.origin);
  await enterRoom(speaker, { url, token: join_token });

  const { page } = await openPerson(null, { path: "/runtime-config.js" });
  const lines: string[] = [];
  const cues = () => lines.filter((line) => line.endsWith("_RECORDING"));
  page.on("console", (line) => lines.push(line.text()));
  const sockets: string[] = [];
  page.on("websocket", (socket) => sockets.push(socket.url()));
  await page.goto(`/lk-recording-view?${new URLSearchParams({ url, token: answered.call.join_token ?? "" })}`);

  const picture = page.locator("[data-participant-identity] video");
  const isMoving = (video: HTMLVideoElement) => video.getVideoPlaybackQuality().totalVideoFrames > 2;
  await expect.poll(() => picture.evaluate(isMoving), MEDIA_WAIT).toBe(true);
  await expect.poll(cues).toEqual(["START_RECORDING"]);
  expect(await page.locator("[data-participant-identity]").innerText()).toContain(pavel.name);
  // Only the media server is spoken to: the page has no session, and wants none.
  expect(new Set(sockets.map((address) => new URL(address).host))).toEqual(new Set([new URL(url).host]));
  expect(await page.evaluate(() => document.documentElement.translate)).toBe(false);

  await asPavel(`POST /v1/calls/${id}/leave`);
  await expect.poll(cues, MEDIA_WAIT).toEqual(["START_RECORDING", "END_RECORDING"]);
  await speaker.close();
});
