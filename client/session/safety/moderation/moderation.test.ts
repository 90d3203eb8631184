import { expect, test } from "vitest";
import { PEOPLE } from "../../../../platform/messenger/sample/facts.ts";
import { startClient, startServer } from "../../../conversations/testing/runningClient.ts";
import { createModerationHandlers } from "./moderationHandlers.ts";
import { moderationQueue } from "./moderationQueue.ts";

test("an action that was refused stays told while another goes through", async () => {
  const { server } = await startServer();
  // Beside the one of the sample.
  const report = { target_type: "user", target_id: PEOPLE.denis.id, reason: "harassment", client_request_id: "1" };
  await server.request(PEOPLE.pavel.id, "POST /v1/reports", report);
  const { app } = await startClient(server, { personId: PEOPLE.viktor.id });
  const queue = app.slice(moderationQueue);
  const { loadModerationQueue, actOnReport } = createModerationHandlers(app);
  await loadModerationQueue();
  const [first, second] = queue.get().reports ?? [];
  if (!first || !second) throw new Error("The queue is not full");

  server.faults.refuse("PATCH /v1/moderation/reports/:report", { message: "Занято.", times: 1 });
  const answer = server.faults.hold("PATCH /v1/moderation/reports/:report");
  const refused = actOnReport(first, "dismiss");
  const refusal = await answer.next();
  const done = actOnReport(second, "dismiss");
  const success = await answer.next();
  refusal.release();
  await refused;
  success.release();
  await done;
  expect(queue.get()).toMatchObject({ error: "Занято.", reports: [{ id: first.id }] });
});
