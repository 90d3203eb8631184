/*
 * Follows one research run across a restart. A first server starts it and is closed in the middle;
 * a second one reads the same state file, and the test then tries to cancel and resume the run as
 * two people.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { CHATS, PEOPLE } from "../../sample/facts.ts";
import { startMessengerServer } from "../../server.ts";
import { callerAs, listen, testServer } from "../../testClient.ts";

const { pavel, marina } = PEOPLE;

test("a run that a restart cuts off has failed, and its asker alone resumes it, once", async () => {
  const folder = mkdtempSync(join(tmpdir(), "velmo-research-"));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  const stateFile = join(folder, "state");
  const first = await startMessengerServer({ stateFile });
  const { waitFor } = await listen(first, first.mintSession(pavel.id).accessToken);
  const request = await callerAs(first, pavel)(`POST /v1/conversations/${CHATS.assistant.id}/messages`, {
    body: "Исследуй вклады",
    parts: [
      { type: "tool_card", data: { kind: "auth_required" } },
      { type: "agent_options", data: { research_skip_connectors: ["bitrix24"] } },
    ],
  });
  // The first delta shows that the answer has begun; closing earlier could leave no run to cut
  // off.
  await waitFor({ type: "message.stream.delta" });
  await first.close();
  // The tool_card part that the client sent is not kept.
  expect(request.parts).toEqual([expect.objectContaining({ type: "agent_options" })]);

  const server = await testServer({ stateFile, answers: true, answerPace: 0 });
  const last = () => server.messages(CHATS.assistant.id).at(-1);
  const run = last()?.parts?.at(-1)?.data;
  expect(run?.status).toBe("failed");
  const act = async (person: { id: string }, action: string) =>
    (await callerAs(server, person)(`POST /v1/assistant-v2/research-runs/${String(run?.run_id)}/${action}`)).http;
  // Marina has no seat in the chat, so the run looks absent to her; a failed run has no open
  // stream to cancel.
  expect([await act(marina, "resume"), await act(pavel, "cancel")]).toEqual([404, 409]);
  expect([await act(pavel, "resume"), await act(pavel, "resume")]).toEqual([200, 409]);
  // Resume answers before the run is done, hence the poll.
  await expect.poll(() => last()?.body).toContain("Исследование: вклады");
});
