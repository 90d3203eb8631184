import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { page } from "vitest/browser";
import { AppContext } from "../../runtime/context.ts";
import { createAppRuntime } from "../../runtime/runtime.ts";
import { ModerationTab } from "./ModerationTab.tsx";

test("whoever only opens the door is offered neither to leave it open nor to end the meeting", async () => {
  const app = createAppRuntime([]);
  const tab = (isHost: boolean) => (
    <AppContext value={app}>
      <ModerationTab
        conference={{
          id: "meeting",
          status: "ongoing",
          can_manage_admission: true,
          can_manage_settings: isHost,
          can_end_call: isHost,
        }}
      />
    </AppContext>
  );
  const buttons = () =>
    page
      .getByRole("button")
      .elements()
      .map(({ textContent }) => textContent);
  const { rerender } = await render(tab(false));
  expect(buttons()).toEqual([]);
  expect(page.getByText("вы можете снова включить").elements()).toEqual([]);
  await rerender(tab(true));
  expect(buttons()).toEqual(["Включить подтверждение", "Завершить конференцию"]);
});
