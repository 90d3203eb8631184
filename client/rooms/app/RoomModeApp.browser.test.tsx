/*
 * Mounts the whole room page against a scripted host and a media room that never connects to a
 * server, then checks what is still being captured at the moment the page confirms a pause. Tracks
 * handed out by the browser's own getUserMedia are gathered in one list, so the live ones can be
 * counted exactly when the host hears capture-stopped. The host's snapshots drive the page: first
 * a running meeting, then a recovering one with epoch 8, then a stopped participation.
 */
import { ConnectionState, Room, RoomEvent } from "livekit-client";
import { expect, onTestFinished, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import type { RoomSnapshot } from "../../../shared/rooms/roomBridge.ts";
import { mediaClient } from "../../calls/engine/room/mediaClient.ts";
import { participantOf, scriptedRoomHost, snapshotOf } from "../testing/scriptedRoomHost.ts";
import { RoomModeApp } from "./RoomModeApp.tsx";
import "../../look/base.css";

const button = (name: string) => page.getByRole("button", { name });

test("a pause is confirmed only when nothing is captured any more", async () => {
  const captured: MediaStreamTrack[] = [];
  const capture = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices);
  vi.spyOn(navigator.mediaDevices, "getUserMedia").mockImplementation(async (request) => {
    const stream = await capture(request);
    captured.push(...stream.getTracks());
    return stream;
  });
  // Counted anew at each call, because readyState changes on the track itself when it is stopped.
  const live = () => captured.filter(({ readyState }) => readyState === "live").length;
  // A real room of the media library, without a server.
  const room = new Room();
  const publish = vi.spyOn(room.localParticipant, "publishTrack").mockImplementation(async () => ({}) as never);
  vi.spyOn(room, "connect").mockImplementation(async () => {
    room.emit(RoomEvent.ConnectionStateChanged, ConnectionState.Connected);
  });
  vi.spyOn(mediaClient, "createRoom").mockReturnValue(room);
  onTestFinished(() => void vi.restoreAllMocks());

  const liveAtConfirmation: number[] = [];
  // With the camera off the microphone is the one track expected, hence the live count of 1 below.
  const withoutCamera = { participant: participantOf({ camera_enabled: false }) };
  const host = scriptedRoomHost({
    state: () => snapshotOf(withoutCamera),
    "media-token": () => ({ url: "wss://media.example", token: "token" }),
    "capture-stopped": () => void liveAtConfirmation.push(live()),
  });
  const tell = (change: Partial<RoomSnapshot>) =>
    host.tell({ channel: "room-mode", payload: snapshotOf({ ...withoutCamera, ...change }) });

  await render(<RoomModeApp />);
  await vi.waitFor(() => expect(publish).toHaveBeenCalled(), 10_000);
  expect(live()).toBe(1);

  tell({ accepted: false, recovering: true, captureEpoch: 8 });
  // One entry of 0 means a single confirmation with nothing live. A confirmation sent too early
  // would leave [1], and a repeated one [0, 0].
  await vi.waitFor(() => expect(liveAtConfirmation).toEqual([0]), 10_000);
  await expect.element(page.getByText("Связь прервалась · камера и микрофон выключены")).toBeVisible();
  // What nobody hears is not shown as on, and can still be turned off.
  const microphone = button("Выключить микрофон");
  await expect.element(microphone).toHaveAttribute("data-on", "false");
  await expect.element(microphone).toBeEnabled();
  await expect.element(button("Повторить подключение камеры")).toBeDisabled();
  tell({ accepted: false, participant: participantOf({ state: "stopped" }) });
  await expect.element(button("Запросить подключение")).toBeVisible();
  // The epoch comes from the recovering snapshot, and the stopped one after it has sent no further
  // confirmation.
  expect(host.asked("state", "observe", "controllers").at(-1)).toEqual(["capture-stopped", { epoch: 8 }]);
});
