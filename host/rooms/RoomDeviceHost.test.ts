import { expect, test, vi } from "vitest";
import type { RoomCommand } from "../../shared/rooms/roomRecords.ts";
import { BOTH_ON, INVITED, roomInMeeting, type ScriptedRoom, scriptedRoom } from "./testRoom.ts";

const ON = { microphone_enabled: true, camera_enabled: true };

test("capture begins with the room's consent and is renewed by heartbeats, counted from when they began", async () => {
  const room = scriptedRoom();
  room.server.participant = { ...INVITED };
  await room.device.start();
  expect(room.device.canCapture()).toBe(false);
  await expect(room.ask("media", ON)).rejects.toThrow("local_acceptance_required");
  await expect(room.ask("accept", { ...ON, revision: 7 })).rejects.toThrow("room_conflict");
  await room.ask("accept", ON);
  expect(room.shown()).toMatchObject({ accepted: true, participant: { state: "joined", ...ON } });

  // The heartbeat at 10 s is answered at 14 s; then the server is gone.
  const { promise: answer, resolve } = Promise.withResolvers<void>();
  room.server.answers.heartbeat = async () => {
    await answer;
    return { room: { id: "baikal", name: "Байкал" }, participant: room.server.participant };
  };
  await room.pass(14_000);
  resolve();
  await room.pass(0);
  room.server.failure = "room_unavailable";
  await room.pass(20_900);
  expect(room.shown()).toMatchObject({ accepted: true, online: false });
  await room.pass(400);
  expect(room.shown()).toMatchObject({ accepted: false, recovering: true });
  expect(room.device.canCapture()).toBe(false);
  expect(room.stopCapture).not.toHaveBeenCalled();
});

test("a paused room goes on when the server confirms it again, but only if its page has stopped", async () => {
  const room = await roomInMeeting();
  room.server.failure = "room_unavailable";
  await room.pass(25_250);
  expect(room.shown()).toMatchObject({ recovering: true });
  await room.device.request("capture-stopped", { epoch: room.shown()?.captureEpoch });
  await room.pass(3000, null);
  room.server.failure = "";
  await room.pass(10_000, null);
  expect(room.shown()).toMatchObject({ recovering: false, accepted: true });
  expect(room.stopCapture).not.toHaveBeenCalled();

  room.server.failure = "room_unavailable";
  await room.pass(26_000);
  await room.device.request("capture-stopped", { epoch: 0 });
  await room.pass(2000);
  expect(room.stopCapture).toHaveBeenCalledOnce();
  expect(room.shown()).toMatchObject({ recovering: false, accepted: false });
});

test.each<[reason: string, happen: (room: ScriptedRoom) => Promise<unknown>]>([
  ["the page is silent", (room) => room.pass(15_500, null)],
  [
    "the page still sends what was turned off",
    async (room) => {
      await room.ask("media", { microphone_enabled: false, camera_enabled: true });
      await room.pass(1750, { microphone: true });
    },
  ],
  [
    "the manager removes the room",
    async (room) => {
      room.server.participant = { ...INVITED, revision: 9, state: "stopping" };
      await room.device.pulse();
    },
  ],
  [
    "another participation takes its place",
    async (room) => {
      room.server.participant = { ...INVITED, generation: 4 };
      await room.device.pulse();
    },
  ],
  [
    "the registration is withdrawn",
    async (room) => {
      room.server.failure = "forbidden";
      await room.device.pulse();
    },
  ],
  [
    "the settings cannot be read",
    async (room) => {
      room.store(new Error("room_storage_unavailable"));
      await room.device.pulse();
    },
  ],
  ["the computer sleeps or is locked", async (room) => room.device.safetyStop()],
])("the page and all that it captures end at once when %s", async (_reason, happen) => {
  const room = await roomInMeeting();
  const { boot_id: boot } = room.server.of("heartbeat")[0] ?? {};
  await happen(room);
  expect(room.stopCapture).toHaveBeenCalledOnce();
  expect(room.device.canCapture()).toBe(false);
  expect(room.shown()).toMatchObject({ accepted: false });
  expect(room.device.gate.boot).not.toBe(boot);
});

test("an answer from before the invitation does not end what was just accepted", async () => {
  const room = scriptedRoom();
  await room.device.start();
  const { promise, resolve } = Promise.withResolvers<void>();
  room.server.answers.heartbeat = async () => {
    await promise;
    return { room: { id: "baikal", name: "Байкал" } };
  };
  const beating = room.device.pulse();
  room.server.participant = { ...INVITED };
  room.device.applyState({ participant: { ...INVITED } });
  await room.ask("accept", BOTH_ON);
  resolve();
  await beating;
  expect(room.shown()).toMatchObject({ accepted: true });
  expect(room.stopCapture).not.toHaveBeenCalled();
});

test("what has ended here comes back only with a new invitation", async () => {
  const room = await roomInMeeting();
  room.device.safetyStop();
  await expect(room.ask("accept", BOTH_ON)).rejects.toThrow("room_conflict");
  // News from before are no invitation.
  room.device.applyState({ participant: { ...INVITED, generation: 2 } });
  expect(room.shown()?.participant?.generation).toBe(3);
  room.server.participant = { ...INVITED, generation: 4 };
  await room.device.pulse();
  await room.ask("accept", BOTH_ON);
  expect(room.shown()).toMatchObject({ accepted: true });
});

test("a microphone turned off here stays off without the server, which hears of it as soon as it answers", async () => {
  const room = await roomInMeeting();
  room.server.failure = "room_unavailable";
  await room.ask("stop-input", { source: "microphone", revision: 1 });
  const muted = { localStopPending: true, participant: { microphone_enabled: false, camera_enabled: true } };
  expect(room.shown()).toMatchObject(muted);
  await expect(room.ask("media", ON)).rejects.toThrow("room_conflict");
  await room.pass(9000, { microphone: false });
  expect(room.shown()).toMatchObject(muted);

  room.server.failure = "";
  await room.pass(2000, { microphone: false });
  expect(room.server.participant).toMatchObject(muted.participant);
  expect(room.shown()).toMatchObject({ localStopPending: false, online: true });
  await room.ask("media", ON);
  expect(room.shown()?.participant).toMatchObject(ON);
});

test("turning on loses against any stop that comes while the server is asked", async () => {
  const room = await roomInMeeting();
  await room.ask("media", { microphone_enabled: false, camera_enabled: true });
  const { promise, resolve } = Promise.withResolvers<void>();
  room.server.answers.mutations = async ({ revision }) => {
    await promise;
    return { participant: { ...room.server.participant, ...ON, revision: Number(revision) + 1 } };
  };
  const turningOn = room.ask("media", ON);
  const refused = expect(turningOn).rejects.toThrow("room_conflict");
  await vi.advanceTimersByTimeAsync(10);
  await room.ask("stop-input", { source: "camera" });
  resolve();
  await refused;
  expect(room.shown()?.participant).toMatchObject({ microphone_enabled: false, camera_enabled: false });
});

test("leaving ends capture first, and the others hear of it though the page goes and something slow is under way", async () => {
  const room = await roomInMeeting();
  const { promise, resolve } = Promise.withResolvers<void>();
  room.server.answers.mutations = async () => {
    await promise;
    delete room.server.answers.mutations;
    return { participant: { ...room.server.participant, revision: 3 } };
  };
  const muting = room.ask("media", { microphone_enabled: false, camera_enabled: false }).catch(() => {});
  await vi.advanceTimersByTimeAsync(10);
  const leaving = room.ask("leave");
  expect(room.device.canCapture()).toBe(false);
  expect(room.stopCapture).toHaveBeenCalledOnce();
  // Ending the page makes it navigate, which is a stop of its own.
  room.device.safetyStop();
  resolve();
  await Promise.all([muting, leaving]);
  expect(room.server.participant).toMatchObject({ state: "stopped" });
});

test("a preview needs an administrator's word, and ends by force if nobody ends it", async () => {
  const room = scriptedRoom();
  await room.device.start();
  room.server.answers["configuration?id=a%26b"] = () => ({ approved: true });
  await expect(room.ask("preview", { approvalId: "other" })).rejects.toThrow("configuration_approval_required");
  for (const ending of ["stop-preview", ""]) {
    await room.ask("preview", { approvalId: "a&b" });
    await room.pass(29_000, null);
    expect(room.device.canCapture()).toBe(true);
    if (ending) await room.ask(ending);
    await room.pass(2000, null);
    expect(room.stopCapture).toHaveBeenCalledTimes(ending ? 0 : 1);
  }
  room.server.participant = { ...INVITED };
  await room.device.pulse();
  await room.ask("accept", BOTH_ON).catch(() => {});
  room.server.participant = { ...INVITED, generation: 4 };
  await room.device.pulse();
  await room.ask("accept", BOTH_ON);
  await expect(room.ask("preview", { approvalId: "a&b" })).rejects.toThrow("leave_before_configuration");
});

test("a meeting that is accepted during a preview does not end with it", async () => {
  const room = scriptedRoom();
  room.server.participant = { ...INVITED };
  room.server.answers["configuration?id="] = () => ({ approved: true });
  await room.device.start();
  await room.ask("preview");
  await room.ask("accept", BOTH_ON);
  room.media.stop.mockClear();
  await room.ask("stop-preview");
  expect(room.media.stop).not.toHaveBeenCalled();
  await room.pass(31_000);
  expect(room.shown()).toMatchObject({ accepted: true });
  expect(room.stopCapture).not.toHaveBeenCalled();
});

test.each([
  { participant: "monday:3", commands: {} },
  { participant: { ...INVITED, state: "joined", ...ON }, commands: [null, 7, { id: 1 }] },
])("no news of the server starts capture, or reaches the page in a shape that it cannot read", async (news) => {
  const room = scriptedRoom();
  await room.device.start();
  room.server.answers.heartbeat = () => ({ room: { id: "baikal", name: "Байкал" }, ...news });
  await room.device.pulse();
  expect([room.device.canCapture(), room.shown()?.accepted]).toEqual([false, false]);
  expect(room.shown()?.commands?.every(({ id }) => id === 1)).toBe(true);
  await expect(room.ask("media-token")).rejects.toThrow("local_acceptance_required");
});

test("a tablet's wishes are carried out as the server holds them, and no longer once it was turned away", async () => {
  const room = await roomInMeeting({
    sources: [{ id: "usb", name: "Камера", kind: "usb", deviceId: "1", audioDelayMs: 0 }],
  });
  const wish = (id: number, action: string, payload: object): RoomCommand =>
    ({
      id,
      controller_id: "tablet",
      session_id: "monday",
      generation: 3,
      action,
      payload: { revision: 2, ...payload },
    }) as RoomCommand;
  room.server.commands = [
    wish(1, "volume", { volume: 1.4 }),
    wish(2, "volume", { volume: "loud" }),
    wish(3, "camera", { camera_id: "usb" }),
    wish(4, "camera", { camera_id: "gone" }),
    wish(5, "layout", { layout: "speaker", revision: 1 }),
    wish(6, "media", { microphone_enabled: false, camera_enabled: true }),
    wish(7, "retry", { revision: 3 }),
  ];
  await room.device.pulse();
  await room.ask("command", { id: 1 });
  await expect(room.ask("command", { id: 2 })).rejects.toThrow("invalid_configuration");
  await room.ask("command", { id: 3 });
  await expect(room.ask("command", { id: 4 })).rejects.toThrow("invalid_configuration");
  await expect(room.ask("command", { id: 5 })).rejects.toThrow("room_conflict");
  expect(room.shown()).toMatchObject({
    config: { volume: 1, selectedCamera: "usb", layout: "grid" },
    cameraRevision: 1,
  });
  await room.ask("command", { id: 6 });
  expect(room.server.of("mutations").at(-1)).toMatchObject({ command_id: 6, microphone_enabled: false });

  // It is turned away while its wish is being fetched.
  const fetching = expect(room.ask("command", { id: 7 })).rejects.toThrow("room_conflict");
  await Promise.all([fetching, room.ask("confirm-controller", { id: "tablet", revoke: true })]);
});

test("an acknowledged wish is told at once, also while a heartbeat is on its way", async () => {
  const room = await roomInMeeting();
  const beating = room.device.pulse();
  await room.ask("ack", { id: 4 });
  await beating;
  expect(room.server.of("heartbeat").map((body) => body.acknowledged_command)).toEqual([0, 0, 4]);
  await room.ask("ack", { id: "5" });
  expect(room.server.of("heartbeat").at(-1)).toMatchObject({ acknowledged_command: 0 });
});

test("a computer registers with a code that may run out, is turned away, and starts over", async () => {
  const room = scriptedRoom();
  room.store({ roomId: undefined, credential: undefined });
  let code = 0;
  let state = "expired";
  room.server.answers.enrollments = () => ({ credential: `secret ${++code}`, code: `CODE ${code}` });
  room.server.answers["enrollment-status"] = () => ({ state, room_id: "baikal", device_id: "pc" });
  await room.device.start();
  await room.ask("enroll");
  await room.device.pulse();
  expect(room.shown()).toMatchObject({ enrolled: false, enrollmentState: "expired", enrollment: { code: "CODE 1" } });

  // The answer about the old code comes after the new one.
  const asking = room.device.pulse();
  await room.ask("enroll");
  await asking;
  expect(room.shown()).toMatchObject({ enrollment: { code: "CODE 2" }, enrollmentState: undefined });
  expect(JSON.stringify(room.shown())).not.toContain("secret");
  state = "enrolled";
  await room.device.pulse();
  expect(room.shown()).toMatchObject({ enrolled: true, online: true, name: "Байкал", enrollment: undefined });
  await expect(room.ask("enroll")).rejects.toThrow("already_enrolled");
  await expect(room.ask("reset-revoked")).rejects.toThrow("forbidden");

  state = "revoked";
  room.server.answers.heartbeat = () => Promise.reject(new Error("forbidden"));
  await room.device.pulse();
  expect(room.shown()).toMatchObject({ online: false, enrollmentState: "revoked" });
  await room.ask("reset-revoked");
  expect(room.shown()).toMatchObject({ enrolled: false });
  expect(room.shown()?.enrollmentState).toBeUndefined();
  expect(room.stored()).not.toHaveProperty("credential");
});

test("a tablet's code is shown for as long as it holds, also on a computer whose clock is ten minutes fast", async () => {
  const { server, ask } = scriptedRoom();
  server.aheadMs = -600_000;
  server.answers.pairing = () => ({ code: "7K2M", expires_at: new Date(Date.now() - 300_000).toISOString() });
  const { expires_at } = (await ask("pair")) as { expires_at: string };
  expect(Date.parse(expires_at) - Date.now()).toBeGreaterThan(290_000);
});
