/*
 * Follows contact-centre routes from the outside, signing callers in as particular people of the
 * sample. One test checks who may use which route. The other sends a visitor's message, then reads
 * the queue figures before it, while it waits and after it is resolved.
 */
import { expect, test } from "vitest";
import type { ServiceQueueAnalytics } from "../../../../client/records/clientService.ts";
import { PEOPLE } from "../../sample/facts.ts";
import { BANK_SPACE_ID } from "../../sample/groupScripts.ts";
import { caller, callerAs, testServer } from "../../testClient.ts";
import { QUEUES } from "./sampleQueues.ts";

const QUEUE_PATH = `/v1/client-service/spaces/${BANK_SPACE_ID}/queues`;
const SPACE = `/v1/spaces/${BANK_SPACE_ID}`;

test("members read the queues; everything else of the contact centre is for those who run the space", async () => {
  const server = await testServer();
  const [owner, member] = [callerAs(server, PEOPLE.pavel), callerAs(server, PEOPLE.anna)];
  expect((await member(`GET ${QUEUE_PATH}`)).http).toBe(200);
  // The PATCH goes without a body, so the owner's 200 shows access and changes no setting.
  const managed = [
    `PATCH ${QUEUE_PATH}/${QUEUES.support.id}`,
    `GET ${QUEUE_PATH}/analytics?period=7d`,
    `GET ${SPACE}/bridges`,
    `GET ${SPACE}/embed-origins`,
  ];
  for (const route of managed) {
    // The route stands in the compared array so that a failure tells which of them broke.
    expect([route, (await member(route)).http, (await owner(route)).http]).toEqual([route, 403, 200]);
  }
});

test("the figures count a visitor's request as it comes, and its answer and end as they happen", async () => {
  const server = await testServer();
  const owner = callerAs(server, PEOPLE.pavel);
  const figures = () => owner<ServiceQueueAnalytics>(`GET ${QUEUE_PATH}/analytics?period=today`);
  // The sample has figures of its own, so later readings are compared with this one and not with
  // fixed numbers.
  const before = await figures();
  await caller(server)(`POST /v1/public/spaces/${BANK_SPACE_ID}/queues/${QUEUES.support.id}/guest-messages`, {
    body: "Не приходит код",
    visitor_id: "visitor-0001",
    display_name: "Яна",
  });
  const during = await figures();
  expect(during.live.open_conversations).toBe(before.live.open_conversations + 1);
  expect(during.period_metrics.new_requests).toBe(before.period_metrics.new_requests + 1);
  // The client's display name serves as the conversation title. If the chat is absent, the next
  // assertion fails on undefined.
  const chat = during.attention?.find(({ conversation_title }) => conversation_title === "Яна");
  expect(chat).toMatchObject({ queue_title: QUEUES.support.title, reason: "Нет ответственного" });
  const desk = `/v1/client-service/conversations/${chat?.conversation_id}`;
  const { requests } = await owner<{ requests: { id: string }[] }>(`GET ${desk}/requests`);
  // Two calls are needed because the figures look at two things: the request's resolvedAt raises
  // resolved_requests, while the chat's own status decides whether it is still counted as open.
  await owner(`POST ${desk}/requests/${requests[0]?.id}/resolve`);
  await owner(`POST ${desk}/resolve`);
  const after = await figures();
  expect(after.live.open_conversations).toBe(before.live.open_conversations);
  expect(after.period_metrics.resolved_requests).toBe(before.period_metrics.resolved_requests + 1);
});
