/*
 * Tests the page's side of the room computer against a scripted host: the order in which commands
 * are carried out, how leaving looks before the host has answered, and how errors become texts.
 * `host.tell` pushes events in, `host.asked` lists what the page requested, and `host.answers`
 * replaces single replies, so a test can hold a request open or make it fail.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import type { RoomCommand } from "../../../shared/rooms/roomRecords.ts";
import { participantOf, scriptedRoomHost, snapshotOf } from "../testing/scriptedRoomHost.ts";
import { RoomComputer } from "./RoomComputer.ts";
import { cameraErrorCode, describeRoomError } from "./roomErrorTexts.ts";
import { roomBridgeRequest } from "./roomHost.ts";

/**
 * Following starts with a request for the state, and the tests go on once that snapshot has
 * arrived. The follower is stopped when the test finishes.
 */
async function openComputer(first = snapshotOf()) {
  const host = scriptedRoomHost({ state: () => first });
  const computer = new RoomComputer();
  onTestFinished(computer.follow());
  await vi.waitUntil(() => computer.store.getState().snapshot, 10_000);
  return { host, computer, view: () => computer.store.getState() };
}

/**
 * By default a command matches the sample participant in session, generation and revision, so it
 * counts as current. A test makes it stale by changing one of them.
 */
function commandOf(id: number, change: Partial<RoomCommand> = {}): RoomCommand {
  const { session_id, generation, revision } = participantOf();
  return { id, controller_id: "tablet", session_id, generation, action: "media", payload: { revision }, ...change };
}

test("what tablets ask for is carried out one by one, and acknowledged even when it came too late", async () => {
  const { host, view } = await openComputer();
  let finish = () => {};
  // Each command hangs until `finish` is called, and `finish` belongs to the latest one. This
  // makes it visible that no second command starts meanwhile.
  host.answers.command = () => new Promise<void>((resolve) => (finish = resolve));
  // Commands 2 and 3 differ from the participant in revision and in generation, so they should be
  // acknowledged without being carried out.
  const commands = [
    commandOf(1),
    commandOf(2, { payload: { revision: 0 } }),
    commandOf(3, { generation: 2 }),
    commandOf(4),
  ];
  host.tell({ channel: "room-mode", payload: snapshotOf({ commands }) });
  // The same snapshot again, while command 1 is still open, must not start a second run or repeat
  // a command.
  host.tell({ channel: "room-mode", payload: snapshotOf({ commands }) });
  const done = () => host.asked("state").map(([action, input]) => `${action} ${(input as { id: number }).id}`);
  expect(done()).toEqual(["command 1"]);
  finish();
  await vi.waitFor(() => expect(done().at(-1)).toBe("command 4"), 10_000);
  // The stale ones leave only "ack 2" and "ack 3". Command 4 is current and hangs, so its
  // acknowledgement is still to come.
  expect(done()).toEqual(["command 1", "ack 1", "ack 2", "ack 3", "command 4"]);

  // Its failure is shown, and the next one still gets its turn.
  host.answers.command = () => Promise.reject(new Error("room_conflict"));
  // Command 4 is already under way, so the rejecting answer applies to command 5. Releasing 4 lets
  // the loop find 5 in the newer snapshot.
  host.tell({ channel: "room-mode", payload: snapshotOf({ commands: [...commands, commandOf(5)] }) });
  finish();
  await vi.waitFor(() => expect(done().at(-1)).toBe("ack 5"), 10_000);
  expect(view().error).toMatch(/Состояние комнаты изменилось/);
});

test("whoever leaves is out at once, until the room agrees to another meeting", async () => {
  const { host, computer, view } = await openComputer();
  host.answers.leave = () => Promise.reject(new Error("room_unavailable"));
  const leaving = computer.act("leave", {});
  // The second press is turned away while the first is running, so the host hears of one leave.
  void computer.act("leave", {});
  expect(host.asked("state")).toHaveLength(1);
  expect(view()).toMatchObject({ isLeaving: true, busy: true });
  expect(await leaving).toBe(false);
  // A failed leave does not bring the meeting back to the screen: `isLeaving` stays true until an
  // accept succeeds.
  expect(view()).toMatchObject({ isLeaving: true, busy: false, error: expect.any(String) });

  const target = { session_id: "next", generation: 2, revision: 1 };
  await computer.act("accept", { ...target, microphone_enabled: true, camera_enabled: false });
  expect(view()).toMatchObject({ isLeaving: false, error: "" });
  // The epoch is added by `act` from the snapshot's `captureEpoch`, not by the caller.
  expect(host.asked().at(-1)).toEqual(["accept", expect.objectContaining({ ...target, intent_epoch: 7 })]);
});

test("a failure is known by the code at the end of its message", async () => {
  const wrapped = "Error invoking remote method 'velmo-desktop:room': Error: ";
  expect(describeRoomError(new Error(`${wrapped}camera_authentication`))).toMatch(/отклонила учётные данные/);
  expect(cameraErrorCode(new Error(`${wrapped}camera_authentication`))).toBe("camera_authentication");
  const general = describeRoomError(undefined);
  // The first has its code in the middle instead of at the end, and the others have no text of
  // their own, so all three read like an unknown error.
  for (const message of ["room_conflict happened", "camera_cancelled", "room_unavailable"])
    expect(describeRoomError(new Error(message))).toBe(general);

  // Outside room mode nothing reaches the host.
  const { asked } = scriptedRoomHost();
  Object.assign(velmoDesktop?.room ?? {}, { active: false });
  await expect(roomBridgeRequest("state")).rejects.toThrow("room_mode_disabled");
  expect(asked()).toEqual([]);
});
