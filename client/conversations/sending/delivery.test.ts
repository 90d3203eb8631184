import { expect, test, vi } from "vitest";
import { serverNow } from "../../../shared/serverClock.ts";
import { withGroup } from "../testing/runningClient.ts";

vi.mock(import("../../../shared/serverClock.ts"), { spy: true });

test("an unsent message has the server's time, like those among which it stands", async () => {
  const { app, server, id, open, openChat } = await withGroup(1);
  await openChat(id);
  server.faults.refuse("POST /v1/conversations/:id/messages", { status: 503 });
  const time = Date.now() + 3_600_000;
  vi.mocked(serverNow).mockReturnValue(time);
  await app.do.sending.sendMessage(id, { kind: "text", body: "Слова" });
  expect(open().openWindow.messages.at(-1)?.created_at).toBe(new Date(time).toISOString());
});
