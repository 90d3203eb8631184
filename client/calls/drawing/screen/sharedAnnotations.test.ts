/*
 * Runs the watch over an untouched screen and the shared annotation sessions against one scripted
 * room under fake timers. Messages go in as encoded data packets and are read back from what the
 * local participant published, so the wire format is tested along with the behaviour. Time moves
 * only when a test advances it, which makes the repeated questions and the late disposal
 * countable.
 */
import { ConnectionState, RoomEvent } from "livekit-client";
import { expect, onTestFinished, test, vi } from "vitest";
import { ScriptedRoom } from "../../engine/testing/ScriptedRoom.ts";
import type { DrawingMark } from "../markRules.ts";
import { acquireAnnotationSession } from "./sharedAnnotations.ts";
import { watchUntouchedScreen } from "./untouchedScreen.ts";

const [ME, ANNA] = ["me:laptop", "anna:laptop"];
const MARK: DrawingMark = { id: "m", author: "x", tool: "pen", color: "#ffdf38", width: 3, points: [{ x: 0, y: 0 }] };
/**
 * Sessions are held in module state that outlives a test. A new call id for each room keeps one
 * test from finding the marks of another.
 */
let lastCall = 0;

/** Анна is in the room too, and hears what is sent. */
function room() {
  // Before anything under test starts a timer, or the real clock would drive it.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const scripted = new ScriptedRoom();
  scripted.state = ConnectionState.Connected;
  const anna = scripted.enter(ANNA);
  const call = { callId: `call ${++lastCall}`, room: scripted.asRoom, source: "TR_1", continuity: {} };
  const decode = (payload: Uint8Array) => JSON.parse(new TextDecoder().decode(payload));
  return {
    scripted,
    call,
    /** What was sent since the last look. */
    sent: () => scripted.localParticipant.sentData.splice(0).map(({ payload }) => decode(payload)),
    // `padding` is the whole length wanted, not what is added: 15_001 yields a payload of 15_001
    // bytes, as the text is ASCII. JSON allows trailing spaces, so a padded message still parses
    // and only its length can have it refused.
    say(message: object, from: object = anna, padding = 0) {
      const text = JSON.stringify({ v: 1, source: "TR_1", ...message });
      const payload = new TextEncoder().encode(text + " ".repeat(padding && padding - text.length));
      scripted.emit(RoomEvent.DataReceived, payload, from, undefined, "velmo.screen-annotations.v1");
    },
  };
}

test("an untouched screen answers for itself until somebody draws, whose first mark is not lost", () => {
  const { call, sent, say } = room();
  const wake = vi.fn();
  watchUntouchedScreen(call.room, ME, "TR_1", wake);
  say({ type: "hello", request: "q", epoch: "", revision: -1 });
  const [answer] = sent();
  expect(answer).toMatchObject({ type: "snapshot", request: "q", revision: 0, marks: [] });
  expect(wake).not.toHaveBeenCalled();

  // To the presenter's watch anything but a "hello" is news, so this command is stored and wakes
  // the drawing code.
  say({ type: "command", epoch: answer.epoch, id: "c", action: { type: "add", mark: MARK } });
  expect(wake).toHaveBeenCalledOnce();
  // Taking over hands the session the epoch and the stored command. The mark therefore lands in
  // the set that Anna was already told about, with her as its author and not the "x" that the
  // message claimed.
  const { session } = acquireAnnotationSession({ ...call, presenter: ME });
  expect(session.state.marks).toMatchObject([{ id: "m", author: ANNA }]);
  expect(sent()).toMatchObject([{ type: "snapshot", epoch: answer.epoch, revision: 1 }]);
});

test("whoever comes late asks until the presenter answers, and wakes only for marks", () => {
  const { call, sent, say } = room();
  const wake = vi.fn();
  watchUntouchedScreen(call.room, ANNA, "TR_1", wake);
  // One question goes out at once and one at 4000 ms, which makes two.
  vi.advanceTimersByTime(4000);
  expect(sent().map(({ type }) => type)).toEqual(["hello", "hello"]);
  // Any message from the presenter counts as the answer, even one with no marks. The ticks at 8000
  // and 12000 ms then ask nothing.
  say({ type: "snapshot", marks: [] });
  vi.advanceTimersByTime(8000);
  expect([sent(), wake.mock.calls]).toEqual([[], []]);
  say({ type: "snapshot", marks: [MARK] });
  expect(wake).toHaveBeenCalledOnce();
});

test("whoever comes late sees the marks at once, though the answer arrives while the drawing code takes over", () => {
  const { call, sent, say } = room();
  watchUntouchedScreen(call.room, ANNA, "TR_1", () => {});
  // The watch's own question. The session has to inherit its id, or it could not match the two
  // parts of the answer below.
  const [{ request }] = sent();
  const answer = { type: "snapshot", epoch: "e", revision: 2, request, allow: true, total: 2 };
  // The first of two parts wakes the watch, which keeps it for the session to replay. The second
  // part reaches the session directly.
  say({ ...answer, index: 0, marks: [MARK] });
  const { session } = acquireAnnotationSession({ ...call, presenter: ANNA });
  say({ ...answer, index: 1, marks: [{ ...MARK, id: "n" }] });
  expect(session.state).toMatchObject({ ready: true, marks: [{ id: "m" }, { id: "n" }] });
});

test("the presenter's marks outlive a new publication and a closed panel, but not five minutes", () => {
  const { call, scripted, sent } = room();
  const own = { ...call, presenter: ME };
  const first = acquireAnnotationSession(own);
  const second = acquireAnnotationSession(own);
  expect(second.session).toBe(first.session);
  first.session.command({ type: "add", mark: MARK });
  // Two views are counted, so this release only brings the count to one. The next brings it to
  // zero and disconnects the session.
  second.release();
  first.release();
  expect(first.session.canDraw).toBe(false);

  // A new publication id, but the same presenter and the same `continuity` object, which is enough
  // to find the session again.
  const again = acquireAnnotationSession({ ...own, source: "TR_2" });
  expect(again.session.state.marks).toHaveLength(1);
  sent();
  scripted.emit(RoomEvent.Reconnecting);
  expect(again.session.canDraw).toBe(false);
  scripted.emit(RoomEvent.Reconnected);
  // Set without the event that announces a recording, so the snapshot expected below can only come
  // from the tick at 4000 ms.
  Object.assign(scripted, { isRecording: true });
  vi.advanceTimersByTime(4000);
  expect(sent()).toMatchObject([{ type: "snapshot", source: "TR_2" }]);

  again.release();
  // Exactly the release delay, after which the session is disposed of and the next view starts
  // with an empty one.
  vi.advanceTimersByTime(300_000);
  expect(acquireAnnotationSession(own).session.state.marks).toEqual([]);
  expect(acquireAnnotationSession({ ...own, continuity: {}, source: "TR_3" }).session).not.toBe(first.session);
});

test("two views of one screen ask once, and hear no strangers and no oversized message", () => {
  const { call, sent, say } = room();
  const watching = { ...call, presenter: ANNA };
  const { session } = acquireAnnotationSession(watching);
  // The second view joins a session that is already bound to this room, so no second "hello" is
  // sent.
  acquireAnnotationSession(watching);
  const [hello, ...more] = sent();
  expect(more).toEqual([]);
  const answer = { type: "snapshot", epoch: "e", revision: 1, request: hello.request, allow: true, total: 1, index: 0 };
  say({ ...answer, marks: [MARK] }, { identity: "stranger" });
  // One byte above the limit is refused. The same message at exactly 15_000 bytes is heard below.
  say({ ...answer, marks: [MARK] }, undefined, 15_001);
  expect(session.state.ready).toBe(false);
  say({ ...answer, marks: [MARK] }, undefined, 15_000);
  expect(session.state).toMatchObject({ ready: true, marks: [{ id: "m" }] });
});
