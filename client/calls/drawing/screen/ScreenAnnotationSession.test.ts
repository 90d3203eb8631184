/*
 * Several sessions are joined by an imitated room that delivers messages synchronously, so a
 * command and the reactions to it are over before the next line of a test runs. The presenter's
 * session answers the others, and the tests compare the state each one ends up with. Sent messages
 * are recorded, which lets a test check the protocol itself or replay a message with one field
 * changed. Time is faked, because repeated hellos and the age of pointers depend on the clock.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import type { DrawingMark } from "../markRules.ts";
import { ScreenAnnotationSession } from "./ScreenAnnotationSession.ts";

const SCREEN = "TR_1";
const markOf = (id: string): DrawingMark => ({
  id,
  author: "whoever",
  tool: "pen",
  color: "#ffdf38",
  width: 3,
  points: Array.from({ length: 40 }, (_, step) => ({ x: step / 40, y: 0 })),
});

/** A presenter, a viewer and a recorder in one room, where messages arrive at once unless somebody is cut off. */
function room() {
  // The sessions read Date.now(), so a test has to advance the clock itself to get past the
  // spacing between two hellos.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const sessions = new Map<string, ScreenAnnotationSession>();
  const sent: { from: string; to?: string; message: Record<string, unknown> }[] = [];
  const cutOff = new Set<string>();
  // Calls receive directly with a sender of the test's choice, which is how messages are forged
  // below.
  const hear = (to: string, from: string, message: object) => sessions.get(to)?.receive(from, message);
  function enter(self: string, passive = false) {
    const session = new ScreenAnnotationSession({
      source: SCREEN,
      self,
      presenter: "marina",
      passive,
      async send(source, said, { to } = {}) {
        // Inside an async function this becomes a rejected promise, the form in which the session
        // expects a failed send.
        if (cutOff.has(self)) throw new Error("disconnected");
        // The JSON round trip drops undefined fields, such as the request of a broadcast snapshot,
        // and keeps sessions from sharing objects with each other.
        const message = JSON.parse(JSON.stringify({ v: 1, source, ...said }));
        sent.push({ from: self, to, message });
        for (const name of to === undefined ? sessions.keys() : [to]) if (name !== self) hear(name, self, message);
      },
    });
    sessions.set(self, session);
    return session;
  }
  const marina = enter("marina");
  const pavel = enter("pavel");
  const recorder = enter("recorder", true);
  return { marina, pavel, recorder, enter, sent, cutOff, hear };
}

const idsOf = ({ state }: ScreenAnnotationSession) => state.marks.map(({ id }) => id);
const add = (id: string) => ({ type: "add", mark: markOf(id) }) as const;

test("all see the same marks, a late one and a recorder too", async () => {
  const { marina, pavel, recorder, enter } = room();
  // A viewer isn't ready until the presenter has answered its hello. The answer also brings the
  // epoch that its commands must carry.
  expect(pavel.canDraw).toBe(false);
  pavel.connected();
  pavel.command(add("first"));
  marina.command(add("second"));
  for (const session of [marina, pavel, recorder]) expect(idsOf(session)).toEqual(["first", "second"]);
  // The marks were sent with the author "whoever". The presenter's session puts the sender's name
  // in its place.
  expect(pavel.state.marks.map(({ author }) => author)).toEqual(["pavel", "marina"]);
  expect(recorder.canDraw).toBe(false);

  const olga = enter("olga");
  olga.connected();
  expect(idsOf(olga)).toEqual(["first", "second"]);
  olga.preview(markOf("third"));
  expect(pavel.state.preview?.mark).toMatchObject({ id: "third", author: "olga" });
  // 40 points are thinned with a step of ceil(40 / 16) = 3. The general bound is 16 points and the
  // last one.
  expect(pavel.state.preview?.mark.points.length).toBeLessThanOrEqual(17);
  olga.point({ x: 0.5, y: 0.5 });
  vi.advanceTimersByTime(1801);
  pavel.expirePointer();
  expect([pavel.state.preview, pavel.state.pointer]).toEqual([null, null]);
});

test("whoever was away hears what they missed, and nothing when they missed nothing", async () => {
  const { marina, pavel, sent, cutOff } = room();
  pavel.connected();
  pavel.disconnected();
  expect(pavel.canDraw).toBe(false);
  // Without this pause the second hello would fall within 300 ms of the first, and the presenter
  // would ignore it.
  vi.advanceTimersByTime(4000);
  sent.length = 0;
  pavel.connected();
  // Pavel still holds the presenter's epoch and revision, so a short confirmation replaces the
  // snapshot.
  expect(sent.map(({ message }) => message.type)).toEqual(["hello", "current"]);
  expect(pavel.canDraw).toBe(true);

  cutOff.add("marina");
  marina.command(add("unheard"));
  // Lets the rejected send reach its catch handler, which sets the error.
  await vi.advanceTimersByTimeAsync(0);
  expect(marina.state.error).toMatch(/Не удалось передать/);
  cutOff.clear();
  vi.advanceTimersByTime(4000);
  pavel.sync();
  // Pavel asked with revision 0 while the presenter had reached 1, so the whole set was sent.
  expect(idsOf(pavel)).toEqual(["unheard"]);
});

test("the presenter decides who draws and clears everything, and a full screen says so to whoever drew", () => {
  const { marina, pavel } = room();
  pavel.connected();
  pavel.command({ type: "permission", enabled: false });
  pavel.command({ type: "clear-all" });
  expect(marina.state).toMatchObject({ allowOthers: true, revision: 0 });
  // 80 marks are the limit, so the next one is refused. The presenter sees the error directly, a
  // viewer after a "rejected" message.
  for (let count = 0; count < 80; count++) marina.command(add(`mark ${count}`));
  marina.command(add("one too many"));
  expect(marina.state.error).toMatch(/слишком много/);
  pavel.command(add("one too many"));
  expect(pavel.state.error).toMatch(/очистите ненужные/);
  marina.command({ type: "permission", enabled: false });
  expect(pavel.canDraw).toBe(false);
  marina.command({ type: "clear-all" });
  marina.command({ type: "undo" });
  expect(idsOf(pavel)).toEqual([]);
});

test("what is forged, malformed, foreign or said twice changes nothing for the others", () => {
  const { marina, pavel, sent, hear } = room();
  pavel.connected();
  pavel.command(add("kept"));
  // Real messages serve as patterns, so that each forgery below differs from an acceptable one in
  // just a few fields.
  const command = sent.findLast(({ message }) => message.type === "command")?.message ?? {};
  const snapshot = sent.findLast(({ message }) => message.type === "snapshot")?.message ?? {};
  const before = { marina: marina.state, pavel: pavel.state };

  const { epoch } = command;
  const ill = { v: 1, source: SCREEN, epoch };
  for (const message of [
    command,
    { ...command, id: "again", epoch: "another" },
    { ...command, id: "other screen", source: "TR_2" },
    { ...ill, type: "command", id: "no action", action: null },
    { ...ill, type: "command", id: "no type", action: { type: "constructor" } },
    { ...ill, type: "command", id: "not the host", action: { type: "clear-all" } },
    { ...ill, type: "pointer", point: { x: 2, y: 0 } },
    { ...ill, type: "preview", mark: { id: "__proto__" } },
    { ...ill, type: "hello", request: "" },
    "text",
    null,
    [],
  ] as object[])
    hear("marina", "olga", message);
  for (const message of [
    { ...snapshot, revision: 0, marks: [] },
    { ...snapshot, revision: 9, total: 81 },
    { ...snapshot, revision: 9, index: 1 },
    { ...snapshot, revision: 9, marks: [{ ...markOf("bad"), points: [] }] },
    { ...snapshot, revision: Infinity },
    { ...snapshot, revision: 9, epoch: "another" },
  ])
    hear("pavel", "marina", message);
  // The content would be acceptable from the presenter, but it comes from another participant.
  hear("pavel", "olga", { ...snapshot, revision: 9, marks: [] });
  expect([marina.state, pavel.state]).toEqual([before.marina, before.pavel]);

  // A set in which two marks share an id is not drawn, and the next sound one is.
  for (const index of [0, 1]) hear("pavel", "marina", { ...snapshot, revision: 9, total: 2, index });
  expect(idsOf(pavel)).toEqual(["kept"]);
  // A higher revision replaces the unusable set of revision 9 that is still being held.
  hear("pavel", "marina", { ...snapshot, revision: 10, marks: [markOf("sound")] });
  expect(idsOf(pavel)).toEqual(["sound"]);
});
