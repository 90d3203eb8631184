/*
 * Runs the sheet session against a small server in memory, whose sheet, rights and next failures
 * each test changes directly. Reads, creations and applied actions all answer through one
 * function, so a queued failure spoils whichever call comes next. The session works on in
 * microtasks, so the tests draw synchronously, let the turns run out and then compare what the
 * server got with what the session shows.
 */
import { expect, test } from "vitest";
import { ApiRequestError } from "../../../core/requests/ApiRequestError.ts";
import type { WhiteboardSnapshot } from "../../../records/conferenceSession.ts";
import type { DrawingMark } from "../markRules.ts";
import { type WhiteboardPendingAction, WhiteboardSheetSession } from "./WhiteboardSheetSession.ts";

const markOf = (id: string): DrawingMark => ({
  id,
  author: "me",
  tool: "pen",
  color: "#17212b",
  width: 3,
  points: [{ x: 0, y: 0 }],
});
const add = (id: string) => ({ type: "add", mark: markOf(id) }) as const;
const idsOf = ({ state }: WhiteboardSheetSession) => state.marks.map(({ id }) => id);

/** The session of one user, and a server whose next answers a test can spoil. */
async function sheet(fields: Partial<NonNullable<WhiteboardSnapshot["sheet"]>> = {}) {
  // The marks are typed as plain objects, so that a test can also store a broken one.
  const stored = { id: "sheet", status: "active", revision: 1, marks: [] as object[], allow_others: true, ...fields };
  const rights = { supported: true, can_draw: true, can_manage: false, drawing_user_ids: ["me", "olga"] };
  const failures: unknown[] = [];
  const applied: WhiteboardPendingAction[] = [];
  const live: object[] = [];
  let reads = 0;
  // A copy, because the tests go on changing `stored`. Were it shared, the session's known
  // revision would change along with it and no answer could ever look older.
  const snapshot = () => structuredClone({ ...rights, sheet: stored }) as WhiteboardSnapshot;
  async function answer() {
    // No answer comes in the same turn, so commands given one after another are queued before the
    // first is settled.
    await Promise.resolve();
    if (failures.length > 0) throw failures.shift();
    return snapshot();
  }
  const session = new WhiteboardSheetSession("meeting", "me", {
    async read() {
      reads++;
      return answer();
    },
    create: answer,
    // A failure is thrown before anything is recorded, so a refused action leaves both the sheet
    // and `applied` as they were.
    async apply(pending) {
      await answer();
      applied.push(pending);
      if (pending.action.type === "add") stored.marks.push(pending.action.mark);
      stored.revision++;
      return snapshot();
    },
    ephemeral: (message) => void live.push(message),
  });
  // A session may draw only after its first read.
  await session.sync();
  /** Until nothing is on its way. */
  const settled = async () => {
    // Enough turns for a few actions, but not for a hundred, which is why the test of a full queue
    // polls instead.
    for (let turn = 0; turn < 50; turn++) await Promise.resolve();
  };
  return { session, stored, rights, failures, applied, live, settled, reads: () => reads };
}

test("a sheet that names no marks is an empty one", async () => {
  const { session } = await sheet({ marks: null as never });
  expect(session.state).toMatchObject({ ready: true, marks: [], error: "" });
});

test("what is drawn without a network waits in its order and is sent when the network is back", async () => {
  const { session, failures, applied, settled } = await sheet();
  // An error without a status, as `fetch` throws when there is no network. It keeps the queue,
  // where a refusal would drop it.
  failures.push(new TypeError("Failed to fetch"));
  // The first action is already on its way but still counts, so 100 fill the queue and the last
  // one is turned away.
  for (let count = 0; count < 101; count++) session.command(add(`mark ${count}`));
  expect(session.state.error).toMatch(/Очередь сохранения заполнена/);
  await settled();
  expect([session.saveStatus, applied.length, session.pendingMarks.length]).toEqual(["error", 0, 100]);

  session.retry();
  await expect.poll(() => session.pendingMarks).toEqual([]);
  expect(applied.map(({ action }) => action.type === "add" && action.mark.id)).toEqual(idsOf(session));
  // The hundred are saved, but the one that was turned away is still lost. Only the next stroke
  // ends the error.
  expect(session.saveStatus).toBe("error");
  session.command(add("next"));
  await settled();
  expect([session.saveStatus, session.state.error]).toEqual(["saved", ""]);
});

// The last column is whether the user may draw right after the refusal: 422 costs only the queue,
// 403 and 410 also the rights, and the mismatch ends the session.
test.each([
  [422, "", "Не удалось сохранить", true],
  [403, "", "Нет доступа", false],
  [410, "", "лист заполнен", false],
  [409, "conference_session_mismatch", "Конференция завершена", false],
])("a refusal with status %i %s drops what was queued and says why", async (status, code, text, canDraw) => {
  const { session, stored, failures, applied, settled } = await sheet();
  // The revision stays the same, which the session accepts, as it refuses only lower ones.
  stored.marks.push(markOf("known"));
  await session.sync();
  failures.push(new ApiRequestError(status, code, ""));
  session.command(add("first"));
  // Never sent: it goes down with the refusal of the first.
  session.command(add("second"));
  await settled();
  expect([applied, session.pendingMarks, session.canDraw]).toEqual([[], [], canDraw]);
  expect([session.saveStatus, session.state.error]).toEqual(["error", expect.stringContaining(text)]);
  await session.sync();
  // The next read gives the rights back after 403 and 410. Only the row with a code stays closed,
  // as a finished session no longer reads.
  expect([session.canDraw, session.closed]).toEqual([!code, Boolean(code)]);
  expect(session.saveStatus).toBe("error");
});

test("an older answer changes nothing, an ended meeting closes the sheet, and a bad mark costs only itself", async () => {
  const { session, stored, rights, settled } = await sheet({ revision: 5, marks: [{ ...markOf("ill"), points: [] }] });
  stored.marks.push(markOf("sound"));
  await session.sync();
  expect(idsOf(session)).toEqual(["sound"]);
  // Revision 4 after 5 is an old answer, so its empty list must not wipe the mark.
  Object.assign(stored, { revision: 4, marks: [] });
  await session.sync();
  expect(idsOf(session)).toEqual(["sound"]);

  // Ignored, since this user cannot manage the sheet, and so the status does not even turn to
  // "saving".
  session.command({ type: "clear-all" });
  expect(session.saveStatus).toBe("saved");
  Object.assign(stored, { revision: 6, status: "closed" });
  Object.assign(rights, { can_draw: true });
  // The session still knows the sheet as active. The server takes this action and answers that the
  // sheet is closed, so "last" is saved and "lost" is dropped from the queue.
  session.command(add("last"));
  session.command(add("lost"));
  await settled();
  expect([session.closed, session.canDraw, session.state.error]).toEqual([
    true,
    false,
    "Конференция завершена. Последнее действие не сохранено.",
  ]);
});

test("a change during a read causes one more, and a line drawn on leaving is still saved", async () => {
  const { session, applied, settled, reads } = await sheet();
  const before = reads();
  void session.sync();
  // Joins the read that is under way. The two forced calls below together ask for one more, which
  // makes two reads.
  void session.sync();
  void session.sync(true);
  void session.sync(true);
  await settled();
  expect(reads() - before).toBe(2);
  session.command(add("one"));
  session.command(add("two"));
  // Pausing stops reads, not the sending of the queue, so "two" goes out as well.
  session.pause();
  await settled();
  expect(applied).toHaveLength(2);
});

test("others are seen to point and draw only while they may, and only here", async () => {
  const { session, live } = await sheet();
  const here = { sheet_id: "sheet", type: "pointer", point: { x: 0.5, y: 0.5 } };
  // Four messages that must change nothing: a sender without the right to draw, another sheet, no
  // point, and a mark without fields.
  session.receivePreview("stranger", here);
  session.receivePreview("olga", { ...here, sheet_id: "another" });
  session.receivePreview("olga", { ...here, point: null });
  session.receivePreview("olga", { ...here, type: "preview", mark: {} });
  expect([session.state.pointer, session.state.preview]).toEqual([null, null]);
  session.receivePreview("olga", here);
  expect(session.state.pointer).toMatchObject({ author: "olga" });
  // Out of range, so it is not sent. The next point lies on the edge and is.
  session.point({ x: 2, y: 0 });
  session.point({ x: 1, y: 0 });
  expect(live).toEqual([{ sheet_id: "sheet", type: "pointer", point: { x: 1, y: 0 } }]);
});
