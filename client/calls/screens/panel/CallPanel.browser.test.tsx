import { RemoteAudioTrack, RemoteVideoTrack, type Room } from "livekit-client";
import { StrictMode } from "react";
import { afterEach, expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import "../../../look/base.css";
import { heedSinglePresses } from "../../../look/controls/heedSinglePresses.ts";
import { speak } from "../../../look/status/speak.ts";
import { stayHeld } from "../../../look/testing/stayHeld.ts";
import type { Call } from "../../../records/call.ts";
import { listCallEndpoints } from "../../engine/participants/callEndpoints.ts";
import type { ParticipantMediaState } from "../../engine/participants/ParticipantMediaState.ts";
import type { CallRoomHandle } from "../../engine/room/CallRoomHandle.ts";
import { UNKNOWN_ATTENDANCE } from "../../state/conferences/attendanceRules.ts";
import type { CallPanelProps } from "./CallPanelProps.ts";
import type { ConferencePanelProps } from "./ConferencePanelProps.ts";
import { CallPanelView } from "./CallPanelView.tsx";
import type { CameraDemand } from "./stage/useCameraDemand.ts";
import { callWith, device, ME, media, roomOf } from "./testing/callSamples.ts";

vi.mock(import("../../../look/status/speak.ts"), () => ({ speak: vi.fn() }));

heedSinglePresses();

type Changes = Partial<CallPanelProps> & { room?: Partial<CallRoomHandle> };

const button = (name: string) => page.getByRole("button", { name, exact: true });
const all = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)];
const tiles = (within = "") =>
  all(`${within} [data-participant-identity]`).map(({ innerText }) => innerText.split("\n").at(-1));
const crowd = (count: number) =>
  callWith(
    Array.from({ length: count }, (_, index) => `p${index + 1}`),
    { max_participants: 100 },
  );
const isBare = () => all(".fullCall-bare").length > 0;

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  localStorage.clear();
});

async function showPanel(call: Call, first: Changes = {}) {
  const told = {
    onAnswer: vi.fn(),
    onDecline: vi.fn(),
    onLeave: vi.fn(),
    onClose: vi.fn(),
    onMinimize: vi.fn(),
    onAddParticipants: vi.fn(),
    onUpdateParticipant: vi.fn(),
    onDesktopMediaStateChange: vi.fn(),
    onDesktopFullscreenChange: vi.fn(),
    onOpenMiniWindow: vi.fn(),
    onCloseMiniWindow: vi.fn(),
    onCameraDemand: vi.fn<(demand: CameraDemand) => void>(),
  };
  const usual = { ...ME, ...told, call, liveKitUrl: "", isPhoneLayout: false, inviteCandidates: [] };
  const view = ({ room, ...props }: Changes) => (
    <StrictMode>
      <div style={{ display: "flex", width: 1200, height: 700, maxWidth: "100vw", maxHeight: "100vh" }}>
        <CallPanelView presentation="full" {...usual} {...props} room={roomOf(props.call ?? call, room)} />
      </div>
    </StrictMode>
  );
  const { rerender } = await render(view(first));
  return {
    ...told,
    change: (changes: Changes) => rerender(view({ ...first, ...changes })),
    cameras: () => told.onCameraDemand.mock.lastCall?.[0].visibleVideoIdentities,
  };
}

function sharedScreen(call: Call): Partial<CallRoomHandle> {
  const [picture] = document.createElement("canvas").captureStream().getTracks();
  if (!picture) throw new Error("A canvas gave no picture");
  const screenShareTrack = new RemoteVideoTrack(picture, "screen", {} as RTCRtpReceiver);
  return { screenShareTrack, screenShareParticipant: listCallEndpoints(call)[1] };
}

test("a crowd is shown page by page, and cameras follow the page", async () => {
  localStorage.setItem("velmo.call.gallery-density", "9");
  const panel = await showPanel(crowd(11));
  expect(tiles()).toEqual(["me", "p1", "p2", "p3", "p4", "p5", "p6", "p7", "p8"]);
  await button("Следующая страница").click();
  expect(tiles()).toEqual(["p9", "p10", "p11"]);
  expect(panel.cameras()).toContain("p1:pc");
  await expect.poll(panel.cameras).toEqual(["p10:pc", "p11:pc", "p9:pc"]);

  await panel.change({ room: { activeSpeakerIdentities: ["p2:pc"] } });
  await button("К говорящим · 1").click();
  await panel.change({ room: { activeSpeakerIdentities: ["p11:pc"] } });
  await expect.poll(() => tiles().slice(0, 5)).toContain("p11");

  await button("Ещё").click();
  await page.getByText("Вид комнаты").click();
  await page.getByRole("checkbox").click();
  await expect.poll(() => tiles().toSorted()).toEqual(["me", "p11"]);
  await expect.element(page.getByText("Скрыто 10")).toBeVisible();
  expect(localStorage.getItem("velmo.call.hide-non-video")).toBe("1");
});

test("a pin keeps the keyboard with its person, a double click fills the screen, and leaving undoes both", async () => {
  vi.stubGlobal("velmoDesktop", {});
  const call = crowd(9);
  const panel = await showPanel(call);
  await userEvent.keyboard("{Tab}{Tab}{Tab}{Enter}");
  expect(tiles(".callFocusStage")).toEqual(["p1"]);
  expect(all(".callTile-overflow")[0]?.innerText).toBe("+3\nучастника");
  await expect.element(button("Закрепить: p1")).toHaveFocus();

  await button("Закрепить: p1").dblClick();
  expect(tiles(".tileStrip")).toHaveLength(9);
  await panel.change({ call: { ...call, endpoints: call.endpoints?.filter(({ user_id }) => user_id !== "p1") } });
  expect(tiles(".callGallery")).toHaveLength(9);
  expect(panel.onDesktopFullscreenChange.mock.calls).toEqual([[true], [false]]);
});

test("beside a shared screen only tiles in view get their cameras; Escape closes a menu before full screen", async () => {
  vi.stubGlobal("velmoDesktop", {});
  const call = crowd(29);
  const panel = await showPanel(call, { room: sharedScreen(call) });
  await expect.element(button("Экран уже показывают")).toBeDisabled();
  expect(tiles()).toHaveLength(30);
  await expect.poll(panel.cameras).toEqual(["me:pc", "p1:pc", "p2:pc"]);

  await button("Открыть показ экрана на весь экран").click();
  expect(panel.onOpenMiniWindow).toHaveBeenCalledWith({ hideMain: false });
  await button("Ещё").click();
  await userEvent.keyboard("{Escape}");
  await expect.element(button("Ещё")).toHaveFocus();
  expect(panel.onDesktopFullscreenChange.mock.calls).toEqual([[true]]);
  await userEvent.keyboard("{Escape}");
  await expect.poll(() => panel.onCloseMiniWindow).toHaveBeenCalledOnce();
  expect(panel.onDesktopFullscreenChange.mock.calls).toEqual([[true], [false]]);
});

test("a shared screen that stands still or is gone says why", async () => {
  const call = crowd(1);
  const shown = (state: Partial<ParticipantMediaState>) => ({
    room: { ...sharedScreen(call), participantMedia: { "p1:pc": media(state) } },
  });
  const panel = await showPanel(call, shown({ hasScreenShare: true }));
  const said = () => all(".shareFrame > .sharePaused").map(({ innerText }) => innerText);
  expect(said()).toEqual([]);
  await panel.change(shown({ hasScreenShare: false }));
  expect(said()).toEqual(["Показ экрана приостановлен"]);

  const withoutScreen = { screenShareTrack: null, screenShareParticipant: null, qualityNotice: "Слабая сеть" };
  await panel.change({ room: { ...withoutScreen, participantMedia: { "p1:pc": media({ screenPublished: true }) } } });
  await expect.element(page.getByText("Слабая сеть")).toBeVisible();
  await panel.change({ room: { ...withoutScreen, participantMedia: { "p1:pc": media() } } });
  await expect.element(page.getByText("Слабая сеть")).not.toBeInTheDocument();
});

test("a conference's tiles float over the shared screen and fold away", async () => {
  const call = crowd(9);
  const panel = await showPanel(call, { room: sharedScreen(call) });
  await page.getByRole("radio", { name: "Участники: поверх" }).click();
  expect(localStorage.getItem("velmo.call.screen-share-strip")).toBe("floating");
  await expect.poll(panel.cameras).toContain("p1:pc");
  await button("Скрыть карточки участников").click();
  await expect.poll(panel.cameras).toEqual([]);
});

test("a meeting room's tile shows its name, and with enough space what is wrong with it", async () => {
  const room = { session_id: "1", room_id: "1", name: "Байкал", generation: 1, revision: 1, error_code: "no_camera" };
  const room_participants: Call["room_participants"] = [{ ...room, livekit_identity: "velmo-room:1", state: "joined" }];
  const call = callWith(["anna"], { room_participants });
  const panel = await showPanel(call);
  const isWhole = (selector: string) => {
    const part = all(`[data-participant-identity="velmo-room:1"] .callName > ${selector}`)[0];
    const { bottom = 0 } = part?.parentElement?.getBoundingClientRect() ?? {};
    return part && part.scrollWidth <= part.clientWidth && part.getBoundingClientRect().bottom <= bottom;
  };
  expect(["span", "small:last-child"].map(isWhole)).toEqual([true, true]);
  await panel.change({ room: sharedScreen(call) });
  await expect.poll(() => isWhole("span")).toBe(true);
});

test("one audio element plays through every presentation, and a laptop that only presents starts silent", async () => {
  const [sound] = new AudioContext().createMediaStreamDestination().stream.getTracks();
  if (!sound) throw new Error("An audio context gave no sound");
  const audioTracks = [new RemoteAudioTrack(sound, "voice", {} as RTCRtpReceiver)];
  const call = callWith(["anna"], { presentation_only: true });
  const voice = media({ audioTracks });
  // The user's own comes from another device of theirs.
  const panel = await showPanel(call, { room: { participantMedia: { "anna:pc": voice, "me:pc": voice } } });
  const audio = document.querySelector("audio");
  const areMuted = () => Array.from(document.querySelectorAll("audio"), ({ muted }) => muted);
  expect(areMuted()).toEqual([true, true]);
  await button("Включить звук на ноутбуке").click();
  expect(areMuted()).toEqual([false, true]);

  await panel.change({ presentation: "mini" });
  expect(tiles()).toEqual(["anna"]);
  await panel.change({ presentation: "hidden" });
  expect(panel.onCameraDemand.mock.lastCall?.[0].videoSubscriptionsEnabled).toBe(false);
  expect(document.querySelector("audio")).toBe(audio);
  expect(audio?.srcObject).not.toBeNull();
  expect(panel.onDesktopMediaStateChange).toHaveBeenCalledOnce();
});

test("a microphone that is still opening can be closed again; a screen waits for the room, and is offered again for ten seconds", async () => {
  const setMicrophoneMuted = vi.fn();
  const room = { selfMicrophoneMuted: true, pendingMicrophoneMuted: false, setMicrophoneMuted };
  const panel = await showPanel(callWith(["anna"]), { room });
  await button("Включаем микрофон").click();
  expect(setMicrophoneMuted.mock.calls).toEqual([[true]]);
  await panel.change({ room: { roomState: "connecting" } });
  await expect.element(button("Показ экрана")).toBeDisabled();

  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const notice = button("Показ экрана остановлен · Возобновить показ");
  for (const screenShareLifecycleState of ["needs_user_action", "failed"] as const) {
    await panel.change({ room: { screenShareNeedsUserAction: true, screenShareLifecycleState } });
    vi.advanceTimersByTime(9999);
    await expect.element(notice).toBeVisible();
    vi.advanceTimersByTime(1);
    await expect.element(notice).not.toBeInTheDocument();
  }
  await panel.change({
    room: { screenShareNeedsUserAction: true, screenShareLifecycleState: "failed", isScreenSharing: true },
  });
  await expect.element(notice).toBeVisible();
});

test("controls fade when left alone, but not under the pointer or while the call reconnects; a tap only reveals", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const panel = await showPanel(callWith(["anna"]));
  async function wait() {
    vi.advanceTimersByTime(2400);
    await panel.change({});
  }
  await button("Выключить микрофон").click();
  await wait();
  expect(isBare()).toBe(false);
  await button("Закрепить: anna").hover();
  await wait();
  await expect.poll(isBare).toBe(true);

  const tile = button("Закрепить: anna").element();
  tile.dispatchEvent(new PointerEvent("pointerdown", { bubbles: true, pointerType: "touch" }));
  tile.dispatchEvent(new MouseEvent("click", { bubbles: true }));
  await expect.poll(isBare).toBe(false);
  expect(tiles(".callGallery")).toHaveLength(2);

  await wait();
  await expect.poll(isBare).toBe(true);
  await panel.change({ room: { roomState: "reconnecting" } });
  expect(isBare()).toBe(false);
});

const MEETING: ConferencePanelProps = {
  attendance: UNKNOWN_ATTENDANCE,
  roomCount: 0,
  pendingCount: 0,
  unreadCount: 0,
  isChatOpen: false,
  recordingBusy: false,
  isExpanded: false,
  remoteControlEnabled: false,
  canRequestRemoteControl: false,
  onRoomReport() {},
  onOpenParticipants() {},
  onShowRequests() {},
  onOpenChat() {},
};

test("in a narrow bar the way to the chat tells how much is unread there", async () => {
  const conference = { ...MEETING, unreadCount: 3 };
  await showPanel(callWith(["anna"], { max_participants: 100 }), { conference, isPhoneLayout: true });
  await expect.element(button("Ещё: 3 непрочитанных в чате")).toBeVisible();
});

test("a recorded meeting says so also while the controls are away", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const conference = { ...MEETING, recording: { id: "recording", status: "recording" } };
  await showPanel(callWith(["anna"], { max_participants: 100 }), { conference });
  await button("Закрепить: anna").hover();
  vi.advanceTimersByTime(2400);
  await expect.poll(isBare).toBe(true);
  const isSeen = (selector: string) => all(selector).some((one) => one.checkVisibility({ opacityProperty: true }));
  await expect.poll(() => isSeen(".callTitle > h2")).toBe(false);
  expect(isSeen(".recordingMark")).toBe(true);
});

test("whoever draws on a shared screen is left alone by the controls, and the next screen finds the pen down", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const call = callWith(["anna"]);
  /** This device is the presenter, whose own marks need nobody's answer. */
  const roomShowing = (trackSid: string) => ({
    ...sharedScreen(call),
    annotationRoom: {
      state: "connected",
      localParticipant: { identity: "anna:pc", getTrackPublication: () => ({ trackSid }), publishData: async () => {} },
      remoteParticipants: new Map(),
      on() {},
      off() {},
    } as unknown as Room,
  });
  const first = roomShowing("TR_1");
  const panel = await showPanel(call, { room: first });
  const tools = page.getByRole("toolbar", { name: "Рисование на общем экране" });
  await button("Рисовать").click();
  await expect.element(tools).toBeVisible();

  await page.getByRole("img", { name: "Пометки на общем экране" }).hover();
  vi.advanceTimersByTime(2400);
  await expect.poll(isBare).toBe(true);
  await page.getByRole("button", { name: "Маркер" }).click();
  await page.getByRole("img", { name: "Пометки на общем экране" }).click({ position: { x: 50, y: 200 } });
  expect(isBare()).toBe(true);
  await button("Закрепить: anna").hover();
  await expect.poll(isBare).toBe(false);

  await panel.change({ room: { ...first, ...roomShowing("TR_2") } });
  await expect.element(tools).not.toBeInTheDocument();
});

test("only those who are not in the call are invited, and no more than it holds", async () => {
  const inviteCandidates = ["a", "d", "e"].map((id) => ({ user_id: id, display_label: id }));
  const panel = await showPanel(callWith(["a", "b", "c"]), { inviteCandidates });
  await button("Добавить участника").click();
  await expect.element(page.getByRole("checkbox", { name: "d" })).toHaveFocus();
  await userEvent.keyboard(" ");
  await expect.element(page.getByRole("checkbox", { name: "e" })).toBeDisabled();
  await button("Пригласить").click();
  expect(panel.onAddParticipants.mock.calls).toEqual([[["d"]]]);
});

test("a call on another device offers to join here, and an ended one only to close", async () => {
  const call = callWith(["anna"], { current_device_state: "can_join", endpoints: [device("me:phone")] });
  const panel = await showPanel(call, { room: { joined: false } });
  expect(all("li").map(({ innerText }) => innerText)).toEqual(["M\nme (вы)", "A\nanna"]);
  await button("Войти на этом устройстве").click();
  expect(panel.onAnswer.mock.calls).toEqual([[true]]);

  await panel.change({ call: { ...call, status: "ended" } });
  expect(all(".callFooter button").map(({ innerText }) => innerText)).toEqual(["Закрыть"]);
});

test("a press that was on its way when the call came does not answer it", async () => {
  const letGo = stayHeld();
  const ringing = callWith(["anna"], { status: "ringing", created_by: "anna", current_device_state: "ringing" });
  const panel = await showPanel(ringing, { room: { joined: false } });
  await button("Принять").click({ force: true });
  expect(panel.onAnswer).not.toHaveBeenCalled();
  letGo();
  await button("Принять").click();
  expect(panel.onAnswer).toHaveBeenCalledOnce();
});

test("whoever cannot see the call is told whether they are heard, and once that somebody shows a screen", async () => {
  const call = callWith(["anna"]);
  const panel = await showPanel(call);
  expect(button("Выключить микрофон").element().ariaPressed).toBeNull();
  const room = sharedScreen(call);
  await panel.change({ room });
  await panel.change({ room, presentation: "mini" });
  expect(vi.mocked(speak).mock.calls).toEqual([["anna показывает экран"]]);
});

test("a small call shows whoever spoke last, also while one's own screen is shown", async () => {
  const call = callWith(["anna", "boris"]);
  const small = (room: Partial<CallRoomHandle>): Changes => ({
    presentation: "mini",
    room: { participantMedia: { "boris:pc": media({ hasVideo: true }) }, ...room },
  });
  const panel = await showPanel(call, small({}));
  // Until somebody speaks, a picture comes before a mere name.
  expect(tiles()).toEqual(["boris"]);
  await panel.change(small({ activeSpeakerIdentities: ["anna:pc"] }));
  // A word from somebody else does not change the picture.
  await panel.change(small({ activeSpeakerIdentities: ["boris:pc", "anna:pc"] }));
  expect(tiles()).toEqual(["anna"]);
  await panel.change(small({ ...sharedScreen(call), isScreenSharing: true }));
  expect(tiles()).toEqual(["anna"]);
  await expect.element(page.getByText("Вы показываете экран")).toBeVisible();
});

test("on a phone held sideways a shared screen is large enough to be read, and nothing stays in front of it", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  vi.stubGlobal("velmoDesktop", {});
  await page.viewport(667, 300);
  const call = callWith(["anna"]);
  await showPanel(call, { isPhoneLayout: true, room: sharedScreen(call) });
  await expect.poll(() => all(".shareFrame")[0]?.offsetWidth).toBeGreaterThan(280);
  await page.elementLocator(all(".shareFrame")[0] ?? document.body).dblClick();
  vi.advanceTimersByTime(2400);
  await expect.poll(isBare).toBe(true);
});
