/*
 * Exercises the shared whiteboard of a group meeting over HTTP, from the first mark to the picture
 * left in the chat. A common setup starts a meeting with two people in it and a third outside, and
 * hands out short helpers for sending actions. The tests then look at undo and repeated actions,
 * at who may draw or read, and at the recorder's access and the end of the meeting.
 */
import { loadImage } from "@napi-rs/canvas";
import { expect, test } from "vitest";
import type { Conference } from "../../../../client/records/conference.ts";
import type { WhiteboardSnapshot } from "../../../../client/records/conferenceSession.ts";
import type { Message } from "../../../../client/records/message.ts";
import { PEOPLE } from "../../sample/facts.ts";
import { callerAs, listen, testServer } from "../../testClient.ts";

const { pavel, olga, denis } = PEOPLE;
const LINE = {
  tool: "pen",
  color: "#17212b",
  width: 3,
  points: [
    { x: 0.1, y: 0.1 },
    { x: 0.9, y: 0.9 },
  ],
};

/** Павел has called a group of two, and Ольга came. */
async function meeting() {
  const server = await testServer({ answersCalls: false });
  const [his, hers, stranger] = [callerAs(server, pavel), callerAs(server, olga), callerAs(server, denis)];
  const group = server.createGroup({ title: "Смотр", memberIds: [pavel.id, olga.id] });
  type Answer = { conference: Conference };
  const { conference } = await his<Answer>(`POST /v1/conversations/${group.id}/conference/start`);
  await hers(`POST /v1/conferences/${conference.id}/join`);
  // The sheet is addressed by the session of the meeting, not by the conference id.
  const path = `/v1/conference-sessions/${conference.active_session_id}/whiteboard`;
  let operation = 0;
  // Each action gets a fresh operation id unless the test passes one, which is how it sends the
  // same action twice.
  const draw = (who: typeof his, action: object, operation_id = `operation ${++operation}`) =>
    who<WhiteboardSnapshot & { code?: string }>(`POST ${path}/actions`, { operation_id, action });
  // The false author is deliberate: the server has to put the sender's id in its place, as the
  // first test checks.
  const add = (who: typeof his, id: string, operation_id?: string) =>
    draw(who, { type: "add", mark: { ...LINE, id, author: "somebody else" } }, operation_id);
  return { server, group, his, hers, stranger, conference, path, draw, add };
}

const idsOf = ({ sheet }: WhiteboardSnapshot) => sheet?.marks.map(({ id }) => id);

test("each undoes their own marks on the common sheet, and an action that comes twice counts once", async () => {
  const { server, his, hers, path, draw, add } = await meeting();
  expect(await hers(`GET ${path}`)).toMatchObject({ supported: true, sheet: null, can_create: true, can_draw: false });
  // Павел listens before Ольга creates the sheet, or he could miss the event.
  const socket = await listen(server, server.mintSession(pavel.id).accessToken);
  const made = await hers<WhiteboardSnapshot>(`POST ${path}`);
  await socket.waitFor({ type: "conference.whiteboard.updated" });
  // Creating it a second time gives back the sheet that is there.
  expect((await his<WhiteboardSnapshot>(`POST ${path}`)).sheet?.id).toBe(made.sheet?.id);

  await add(his, "his");
  await add(hers, "hers", "sent twice");
  const repeated = await add(hers, "hers", "sent twice");
  expect(repeated.sheet?.marks).toMatchObject([{ author: pavel.id }, { author: olga.id }]);
  // Hers was added last, yet his undo takes away his own mark.
  expect(idsOf(await draw(his, { type: "undo" }))).toEqual(["hers"]);
  // The mark that returns goes to the end of the list, not to its old place.
  expect(idsOf(await draw(his, { type: "redo" }))).toEqual(["hers", "his"]);
  // Removing somebody else's mark is no error; the sheet just stays as it is.
  expect(idsOf(await draw(hers, { type: "remove", id: "his" }))).toContain("his");
});

test("only those in the meeting draw, as far as its host allows, and nonsense changes nothing", async () => {
  const { his, hers, stranger, path, draw, add } = await meeting();
  await his(`POST ${path}`);
  await add(his, "his");
  // To somebody outside the meeting the sheet does not exist, hence 404 and not 403.
  expect((await stranger(`GET ${path}`)).http).toBe(404);
  expect((await add(stranger, "strange")).http).toBe(404);
  expect((await draw(hers, { type: "clear-all" })).http).toBe(403);
  // No mark at all, a pen line without points, and a text that is null: each must be turned down
  // by its code before it reaches the drawing.
  for (const mark of [null, { ...LINE, id: "x", points: [] }, { ...LINE, id: "x", text: null }])
    expect((await draw(hers, { type: "add", mark })).code).toBe("invalid_mark");

  expect(await draw(his, { type: "permission", enabled: false })).toMatchObject({ drawing_user_ids: [pavel.id] });
  expect((await add(hers, "hers")).http).toBe(403);
  // Losing the right to draw leaves reading untouched, and the refused mark has not slipped in.
  expect(await hers(`GET ${path}`)).toMatchObject({ can_draw: false, sheet: { marks: [{ id: "his" }] } });
});

test("a recorder reads the sheet with its room's key, and the end of the meeting puts a picture into the chat", async () => {
  const { server, group, his, hers, conference, path, draw, add } = await meeting();
  await his(`POST ${path}`);
  await add(his, "line");
  // A text beside a pen line, so that the sheet holds both a mark that is written and one that is
  // stroked.
  await draw(hers, { type: "add", mark: { ...LINE, id: "words", tool: "text", text: "Запуск 14 мая" } });
  // The recorder has no user session. It shows the join token of the room, and the tag of its last
  // reading if it has one.
  const record = (token: string, tag = "") =>
    fetch(`${server.origin}/api/v1/conference-recording/whiteboard`, {
      headers: { Authorization: `Bearer ${token}`, "If-None-Match": tag },
    });
  const read = await record(conference.join_token ?? "");
  expect(await read.json()).toMatchObject({ sheet: { marks: [{ id: "line" }, { id: "words" }] } });
  // With the tag of an unchanged sheet the answer is 304, so a recorder that asks often need not
  // load the marks again.
  expect((await record(conference.join_token ?? "", read.headers.get("etag") ?? "")).status).toBe(304);
  expect((await record("forged.token.x")).status).toBe(401);

  await his(`POST /v1/conferences/${conference.id}/end`);
  // The sheet can still be read after the end, but it is closed.
  expect(await hers(`GET ${path}`)).toMatchObject({ can_draw: false, sheet: { status: "closed" } });
  expect((await add(hers, "late")).code).toBe("conference_session_mismatch");
  const { messages } = await hers<{ messages: Message[] }>(`GET /v1/conversations/${group.id}/messages`);
  // The last image among the attachments is the one filed when the meeting ended; the list is
  // empty if none was, and the check below then fails.
  const [picture] = messages
    .flatMap(({ attachments }) => attachments ?? [])
    .filter(({ kind }) => kind === "image")
    .slice(-1);
  expect(picture).toMatchObject({ width: 1920, height: 1080 });
  const bytes = await fetch(`${server.origin}/api${picture?.url}`, {
    headers: { Authorization: `Bearer ${server.mintSession(olga.id).accessToken}` },
  });
  // Decoding is the check here: loadImage rejects when the bytes are not a picture, and that fails
  // the test.
  await loadImage(Buffer.from(await bytes.arrayBuffer()));
});
