import { ConnectionError, ConnectionState, DisconnectReason, RoomEvent } from "livekit-client";
import { describe, expect, test, vi } from "vitest";
import { CONFERENCE, endpointOf, ME, type ScriptedCall, scriptedCall } from "../testing/scriptedCall.ts";
import { releaseAllCallRooms, releaseParkedCallRoom } from "./callRoomRegistry.ts";

const LONGEST_RECONNECT_MS = 336;
const NO_MEDIA_PATH = new Error("could not establish pc connection");

async function connectedCall(start?: Parameters<typeof scriptedCall>[0]) {
  const call = await scriptedCall(start);
  await call.connect();
  return call;
}

async function refuse(call: ScriptedCall, error: Error) {
  call.room.refuse(error);
  await call.pass(LONGEST_RECONNECT_MS);
}

async function drop(call: ScriptedCall) {
  call.room.drop();
  await call.pass(LONGEST_RECONNECT_MS);
}

describe("joining", () => {
  test("a callee who was given a token too early is neither connected nor heard until the answer", async () => {
    const call = await scriptedCall({
      call: { status: "ringing", created_by: "anna", current_device_state: "ringing", endpoints: [] },
    });
    expect([call.handle.joined, call.rooms, call.devices.opened]).toEqual([false, [], []]);

    await call.update({ call: { status: "active", current_device_state: "joined" } });
    expect(call.handle.roomState).toBe("connecting");
    await call.connect();
    expect(call.handle).toMatchObject({ joined: true, roomState: "connected", selfMicrophoneMuted: false });
  });

  test("waits for the configuration, and says so when there is none", async () => {
    const onConfigurationRetry = vi.fn();
    const call = await scriptedCall({ liveKitUrl: "", configurationPending: true, onConfigurationRetry });
    expect(call.handle).toMatchObject({ roomState: "connecting", mediaError: "Загружаем настройки соединения…" });
    await call.update({ configurationPending: false, configurationError: "Нет связи" });
    expect(call.handle).toMatchObject({ roomState: "failed", mediaError: "Нет связи" });
    call.handle.retryConnection();
    expect(onConfigurationRetry).toHaveBeenCalledOnce();
    await call.update({ liveKitUrl: "ws://localhost:7880" });
    expect(call.handle).toMatchObject({ roomState: "connecting", mediaError: "" });
    expect(call.room.address).toBe("wss://velmo.example:7880/");
  });

  test("the desktop app uses a loopback address as it is", async () => {
    const call = await scriptedCall({ desktop: true, liveKitUrl: "ws://127.0.0.1:7880" });
    expect(call.room.address).toBe("ws://127.0.0.1:7880");
  });

  test("a running room outlives a lost configuration and a snapshot without token, and both serve its successor", async () => {
    const call = await connectedCall();
    const { handle } = call;
    await call.update({ liveKitUrl: "", configurationError: "403", call: { join_token: "", endpoints: [{ ...ME }] } });
    expect(call.handle).toBe(handle);

    await drop(call);
    expect(call.rooms).toHaveLength(2);
    expect(call.room).toMatchObject({ address: "wss://media.example", token: "token-1" });
  });

  test("a call that moves to another room follows it", async () => {
    const call = await connectedCall({ desktop: true });
    await call.update({ call: { room_name: "room-2", join_token: "token-2" } });
    expect(call.rooms.map(({ token, state }) => [token, state])).toEqual([
      ["token-1", "disconnected"],
      ["token-2", "connecting"],
    ]);
  });
});

describe("retries", () => {
  test("a lost room is reconnected once, and again only after 30 good seconds", async () => {
    const call = await connectedCall();
    call.room.drop();
    await call.pass(223);
    expect(call.handle).toMatchObject({
      roomState: "reconnecting",
      mediaError: "Соединение с комнатой прервалось. Переподключаемся…",
    });
    await call.pass(LONGEST_RECONNECT_MS);
    await call.connect();
    expect(call.handle).toMatchObject({ roomState: "connected", mediaError: "", selfMicrophoneMuted: false });

    await call.pass(30_000);
    await drop(call);
    await call.connect();
    await call.pass(29_000);
    await drop(call);
    expect([call.handle.roomState, call.rooms.length, call.devices.live()]).toEqual(["failed", 3, []]);

    call.handle.retryConnection();
    await call.pass();
    await call.connect();
    expect(call.handle).toMatchObject({ roomState: "connected", selfMicrophoneMuted: false });
  });

  test("a direct call without a media path gives up after three attempts, with the microphone closed", async () => {
    const call = await scriptedCall();
    for (let attempt = 0; attempt < 3; attempt++) await refuse(call, NO_MEDIA_PATH);
    expect([call.rooms.length, call.devices.live()]).toEqual([3, []]);
    expect(call.handle).toMatchObject({ roomState: "failed", mediaError: expect.stringContaining("сменить сеть") });
  });

  test("a conference waits five seconds for signalling, twice; a manual retry gives it both tries again", async () => {
    const call = await scriptedCall({ call: CONFERENCE });
    await call.pass(5000);
    expect(call.handle).toMatchObject({ roomState: "reconnecting", mediaError: "Переподключаем медиасоединение…" });
    await call.pass(5000 + LONGEST_RECONNECT_MS);
    expect(call.handle).toMatchObject({ roomState: "failed", mediaError: expect.stringContaining("к конференции") });
    expect(call.rooms.map(({ state }) => state)).toEqual(["disconnected", "disconnected"]);

    call.handle.retryConnection();
    await call.pass();
    await refuse(call, ConnectionError.serverUnreachable("no route"));
    await call.connect();
    await call.pass(10_000);
    expect([call.handle.roomState, call.rooms.length]).toEqual(["connected", 4]);
  });

  test("a conference that is refused does not try again", async () => {
    const call = await scriptedCall({ call: CONFERENCE });
    await refuse(call, ConnectionError.notAllowed("invalid token", 401));
    expect([call.handle.roomState, call.handle.mediaError, call.rooms.length]).toEqual(["failed", "invalid token", 1]);
  });

  test("the library's own reconnection keeps room and capture", async () => {
    const call = await connectedCall();
    const seen = [];
    for (const state of [ConnectionState.SignalReconnecting, ConnectionState.Reconnecting, ConnectionState.Connected]) {
      call.room.become(state);
      await call.pass(10_000);
      seen.push(call.handle.roomState);
    }
    expect(seen).toEqual(["connected", "reconnecting", "connected"]);
    expect([call.rooms.length, call.devices.opened.length, call.handle.selfMicrophoneMuted]).toEqual([1, 1, false]);
  });

  test("media that stops shows as a reconnection, and lost signalling alone does not", async () => {
    const call = await connectedCall();
    const seen = [];
    for (const [state, iceState] of [
      [ConnectionState.Connected, "disconnected"],
      [ConnectionState.SignalReconnecting, "disconnected"],
      [ConnectionState.SignalReconnecting, "connected"],
      [ConnectionState.Connected, "connected"],
    ] as const) {
      call.room.iceState = iceState;
      call.room.become(state);
      await call.pass(1000);
      seen.push(call.handle.roomState);
    }
    expect(seen).toEqual(["reconnecting", "reconnecting", "connected", "connected"]);
    expect([call.rooms.length, call.devices.opened.length, call.handle.selfMicrophoneMuted]).toEqual([1, 1, false]);
  });

  test.each([
    { inRoom: "me:laptop:desktop-mini", rooms: 2 },
    { inRoom: "anna:laptop", rooms: 1 },
  ])("with a joined peer listed and $inRoom in the room, $rooms room(s) are ever opened", async ({ inRoom, rooms }) => {
    const call = await connectedCall({ call: { endpoints: [ME, endpointOf("anna")] } });
    call.room.enter(inRoom);
    await call.pass(1500);
    await call.connect();
    await call.pass(60_000);
    expect(call.rooms).toHaveLength(rooms);
  });

  test("whom the server has put out stays out, with the microphone closed, until the user wants back", async () => {
    const call = await connectedCall();
    call.room.become(ConnectionState.Disconnected);
    call.room.emit(RoomEvent.Disconnected, DisconnectReason.PARTICIPANT_REMOVED);
    await call.pass(60_000);
    expect([call.rooms.length, call.devices.live()]).toEqual([1, []]);
    expect(call.handle).toMatchObject({ roomState: "failed", mediaError: expect.stringMatching(/^Вас отключили/) });
    call.handle.retryConnection();
    await call.pass();
    await call.connect();
    expect(call.handle).toMatchObject({ roomState: "connected", mediaError: "", selfMicrophoneMuted: false });
  });

  test("a tab that another one has taken the call from speaks for the device only after coming back", async () => {
    const call = await connectedCall();
    call.room.become(ConnectionState.Disconnected);
    call.room.emit(RoomEvent.Disconnected, DisconnectReason.DUPLICATE_IDENTITY);
    await call.pass(60_000);
    call.reports.length = 0;
    const { mediaError } = call.handle;
    call.handle.setMicrophoneMuted(false);
    await call.pass();
    expect([call.rooms.length, call.handle.isInOtherTab, call.reports]).toEqual([1, true, []]);
    expect(call.handle).toMatchObject({ mediaError, pendingMicrophoneMuted: null });
    await call.update({ call: { endpoints: [{ ...ME, microphone_muted: true }] } });
    call.handle.retryConnection();
    await call.pass();
    await call.connect();
    expect([call.rooms.length, call.handle.isInOtherTab, call.devices.live()]).toEqual([2, false, []]);
  });

  test("a page that is hidden leaves the room, and comes back if it lives on", async () => {
    const call = await connectedCall();
    window.dispatchEvent(new Event("pagehide"));
    await call.pass(LONGEST_RECONNECT_MS);
    expect(call.rooms.map(({ state }) => state)).toEqual(["disconnected", "connecting"]);
  });
});

describe("leaving", () => {
  const endings: [string, (call: ScriptedCall) => unknown][] = [
    ["the call ends", (call) => call.update({ call: { status: "ended" } })],
    ["the server says that it left", (call) => call.update({ call: { current_device_state: "left", endpoints: [] } })],
    ["the user hangs up", () => releaseParkedCallRoom("call-1", "me", "laptop")],
    ["the session ends", () => releaseAllCallRooms()],
  ];

  test.each(endings)("when %s, room and microphone close at once and stay closed", async (_, end) => {
    const call = await connectedCall({ desktop: true });
    void end(call);
    expect(call.devices.live()).toEqual([]);
    call.handle.retryConnection();
    await call.update({});
    await call.pass(60_000);
    expect([call.handle.roomState, call.rooms.length, call.room.state]).toEqual(["idle", 1, "disconnected"]);
  });

  test.each(endings)("when %s during the pause before a reconnection, none follows", async (_, end) => {
    const call = await connectedCall();
    call.room.drop();
    await end(call);
    await call.pass(60_000);
    expect([call.handle.roomState, call.rooms.length]).toEqual(["idle", 1]);
  });

  test("in a browser the room goes with its view, unless another view takes over in the same commit", async () => {
    const call = await connectedCall();
    await Promise.all([call.unmount(), call.mount()]);
    expect([call.rooms.length, call.handle.roomState]).toEqual([1, "connected"]);
    await call.unmount();
    expect([call.room.state, call.devices.live()]).toEqual(["disconnected", []]);
  });

  test("the desktop app parks a room for five seconds, with what the user chose in it", async () => {
    const call = await connectedCall({ desktop: true });
    call.handle.setMicrophoneMuted(true);
    await call.unmount();
    await call.pass(4999);
    await call.mount();
    await call.pass(10_000);
    expect([call.rooms.length, call.handle.roomState, call.handle.selfMicrophoneMuted]).toEqual([1, "connected", true]);

    await call.unmount();
    await call.pass(5000);
    expect([call.room.state, call.devices.live()]).toEqual(["disconnected", []]);
    await call.mount();
    expect(call.rooms).toHaveLength(2);
  });

  test("a parked room is not reconnected until a view takes it, and signing out does not wait for its time", async () => {
    const call = await connectedCall({ desktop: true });
    await call.unmount();
    await drop(call);
    expect(call.rooms).toHaveLength(1);
    await call.mount();
    await call.connect();

    await call.unmount();
    releaseAllCallRooms();
    expect([call.rooms.length, call.devices.live()]).toEqual([2, []]);
  });
});
