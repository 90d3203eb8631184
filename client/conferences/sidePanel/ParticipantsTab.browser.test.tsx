import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { page } from "vitest/browser";
import { AppContext } from "../../runtime/context.ts";
import { createAppRuntime, type Handlers } from "../../runtime/runtime.ts";
import { ParticipantsTab } from "./ParticipantsTab.tsx";

test("people at the door are let in one after the other, as fast as one presses", async () => {
  const answer = vi.fn(async () => {});
  const handlers = { conferenceManagement: { answerConferenceJoinRequest: answer } } as unknown as Handlers;
  const app = { ...createAppRuntime([]), do: handlers };
  const tab = (...waiting: string[]) => (
    <AppContext value={app}>
      <ParticipantsTab
        conference={{
          id: "meeting",
          status: "ongoing",
          pending_join_requests: waiting.map((user_id) => ({ user_id })),
        }}
      />
    </AppContext>
  );
  const letIn = page.getByRole("button", { name: "Пустить" }).first();
  const { rerender } = await render(tab("first", "next"));
  await letIn.click();
  await rerender(tab("next"));
  await letIn.click();
  expect(answer.mock.calls).toEqual([
    ["meeting", "first", true],
    ["meeting", "next", true],
  ]);
});
