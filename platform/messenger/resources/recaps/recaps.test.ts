/*
 * Tests recaps through the HTTP interface of a running test server. The first test records a
 * meeting and follows it through the posted messages, a failed summary, a retry and the finished
 * notes. The second reads the sample recap twice to see that its tag spares a repeated transfer.
 */
import { expect, test } from "vitest";
import type { Conference } from "../../../../client/records/conference.ts";
import type { Message } from "../../../../client/records/message.ts";
import type { MeetingRecap } from "../../../../client/records/recap.ts";
import { CHATS, PEOPLE } from "../../sample/facts.ts";
import { callerAs, testServer } from "../../testClient.ts";

const { pavel, timur } = PEOPLE;

test("a recorded meeting leaves its recording and a recap in the chat, for its members alone", async () => {
  // At this pace a step of 2500 ms takes 50 ms, so the whole sequence fits into the polling time.
  const server = await testServer({ answerPace: 0.02, answersCalls: false });
  const his = callerAs(server, pavel);
  const { conference } = await his<{ conference: Conference }>(
    `POST /v1/conversations/${CHATS.committee.id}/conference/start`,
  );
  await his(`POST /v1/conferences/${conference.id}/recordings/start`);
  await his(`POST /v1/conferences/${conference.id}/recordings/stop`);

  const chat = `GET /v1/conversations/${CHATS.committee.id}/messages`;
  const posted = async () => (await his<{ messages: Message[] }>(chat)).messages;
  // The messages arrive in the background after the recording stops, so the chat is read until
  // both are there.
  await expect
    .poll(async () => (await posted()).map(({ body }) => body))
    .toEqual(expect.arrayContaining(["Запись конференции", "Транскрибация конференции"]));
  const file = (await posted()).find(({ body }) => body === "Транскрибация конференции")?.attachments?.[0];
  const recap = `GET /v1/attachments/${file?.id}/recap`;
  const summary = () => expect.poll(async () => (await his<MeetingRecap>(recap)).summary_status);
  // Start and stop follow each other at once, far below the ten seconds under which the first
  // summary fails.
  await summary().toBe("failed");
  const retry = `${recap.replace("GET", "POST")}/retry`;
  await his(retry);
  await summary().toBe("completed");
  const { title, media_url, turns, recap: notes } = await his<MeetingRecap>(recap);
  expect(title).toBe(CHATS.committee.title);
  const known = new Set(turns.map(({ id }) => id));
  const sources = notes.topics.flatMap(({ items }) => items.flatMap(({ turn_ids }) => turn_ids));
  // Each source of an item must be among the turns. This catches a second in the prepared topics
  // that matches no turn of the transcript.
  expect(sources.filter((id) => !known.has(id))).toEqual([]);
  expect(media_url).toBe((await posted()).find(({ body }) => body === "Запись конференции")?.attachments?.[0]?.url);

  // Someone who cannot see the chat gets 404, as if the attachment did not exist.
  expect((await callerAs(server, timur)(recap)).http).toBe(404);
  // The summary is completed by now, and only a failed one can be retried.
  expect((await his(retry)).http).toBe(409);
});

test("an unchanged recap is not sent again", async () => {
  const server = await testServer();
  const { accessToken } = server.mintSession(pavel.id);
  const { messages } = await callerAs(
    server,
    pavel,
  )<{ messages: Message[] }>(`GET /v1/conversations/${CHATS.pilot.id}/messages`);
  // The last message with a file in this chat is the sample recap's.
  const file = messages.findLast(({ attachments }) => attachments?.[0]?.kind === "file")?.attachments?.[0];
  const read = (tag: string) =>
    fetch(`${server.origin}/api/v1/attachments/${file?.id}/recap`, {
      headers: { Authorization: `Bearer ${accessToken}`, "If-None-Match": tag },
    });
  // An empty tag matches nothing, so the first read brings the whole reply with its ETag, and the
  // second sends that tag back.
  const tag = (await read("")).headers.get("ETag") ?? "";
  expect((await read(tag)).status).toBe(304);
});
