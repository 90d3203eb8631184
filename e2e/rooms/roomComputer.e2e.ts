import { expect, vi } from "vitest";
import type { Conference } from "../../client/records/conference.ts";
import { CHATS, PEOPLE, SAMPLE_ROOMS } from "../../platform/messenger/sample/facts.ts";
import { type DesktopWindow, test } from "../harness/desktop.ts";
import { askRoom, registerRoom } from "../harness/room.ts";

const WAIT = { timeout: 30_000, interval: 200 };

/** Whether the page gets the camera, and how many devices it can name. */
function tryCapture({ page }: DesktopWindow): Promise<[outcome: string, named: number]> {
  return page.evaluate(async () => {
    const named = (await navigator.mediaDevices.enumerateDevices()).filter(({ label }) => label !== "").length;
    try {
      const stream = await navigator.mediaDevices.getUserMedia({ video: true });
      return [stream.getVideoTracks()[0]?.readyState ?? "", named];
    } catch (error) {
      return [(error as Error).name, named];
    }
  });
}

test("a computer becomes a room, captures only while the room agrees, and becomes personal again", async ({
  startDesktop,
  server,
}) => {
  const app = await startDesktop();
  await app.window();
  const personal = app.process();
  await app.controls.chooseInMenu("application", "Настроить этот ПК как переговорную");
  await vi.waitUntil(() => app.process() !== personal, WAIT);
  let window = await app.window();
  expect(await app.controls.menuLabels("application")).not.toContain("Переговорная");
  expect(await tryCapture(window)).toEqual(["NotAllowedError", 0]);

  const { code } = await askRoom(window, "enroll");
  await registerRoom(server, code);
  await vi.waitUntil(async () => (await askRoom(window, "state")).enrolled, WAIT);
  const { conference } = await server.request<{ conference: Conference }>(
    PEOPLE.pavel.id,
    `POST /v1/conversations/${CHATS.launch.id}/conference/start`,
  );
  await server.request(PEOPLE.pavel.id, `POST /v1/conference-sessions/${conference.active_session_id}/rooms`, {
    room_id: SAMPLE_ROOMS.baikal.id,
    action: "invite",
  });
  const invited = await vi.waitUntil(async () => (await askRoom(window, "state")).participant, WAIT);
  const { session_id, generation, revision } = invited;
  const part = { session_id, generation, revision };
  await askRoom(window, "accept", { ...part, microphone_enabled: true, camera_enabled: true });
  expect(await tryCapture(window)).toEqual(["live", expect.any(Number)]);

  // Whoever locks the computer ends the room's part, and the page with its camera.
  await app.controls.firePowerEvent("lock-screen");
  await expect.poll(() => window.page.evaluate(() => 1).catch(() => "gone"), WAIT).toBe("gone");
  window = await app.window();
  expect((await askRoom(window, "state")).accepted).toBe(false);
  expect(await tryCapture(window)).toEqual(["NotAllowedError", 0]);
  await expect(askRoom(window, "exit-unenrolled")).rejects.toThrow(/invalid_command/);
});
