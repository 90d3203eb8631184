import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { page } from "vitest/browser";
import { stayHeld } from "../../look/testing/stayHeld.ts";
import { AppContext } from "../../runtime/context.ts";
import { createAppRuntime, type Handlers } from "../../runtime/runtime.ts";
import { ParticipantsTab } from "./ParticipantsTab.tsx";

test("a double click lets in one person, not also the next", async () => {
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
  stayHeld();
  await rerender(tab("next"));
  await letIn.click({ force: true });
  expect(answer.mock.calls).toEqual([["meeting", "first", true]]);
});
