import { expect, test } from "vitest";
import { DIGEST_CHANNEL } from "../../../platform/messenger/resources/discussions/sampleDiscussions.ts";
import { until, withGroup } from "../testing/runningClient.ts";
import { typingSignal } from "./typingSignal.ts";

test("a group hears who is typing, a channel doesn't, and nobody hears whoever has hidden that they are online", async () => {
  const { app, server, id } = await withGroup(1);
  for (const kind of ["away", "available"] as const) {
    app.do.session.updateSession((session) => ({ ...session, availabilityStatus: { kind, revision: 1 } }));
    for (const chatId of [DIGEST_CHANNEL.id, id]) app.resource(typingSignal).stop(chatId);
  }
  const told = () => server.requests("POST /v1/conversations/:id/typing").map(({ path }) => path);
  await until(() => told().length > 0);
  expect(told()).toEqual([expect.stringContaining(id)]);
});
