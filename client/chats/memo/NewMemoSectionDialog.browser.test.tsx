import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import { AppContext } from "../../runtime/context.ts";
import { later } from "../../runtime/later.ts";
import { createAppRuntime } from "../../runtime/runtime.ts";
import { NewMemoSectionDialog } from "./NewMemoSectionDialog.tsx";

test("a title stays in its field when the code that would save it can't be fetched", async () => {
  const app = createAppRuntime([{ handlers: { memo: later(() => Promise.reject(new TypeError("Failed to fetch"))) } }]);
  const source = { conversationId: "chat", messageIds: ["m1"], mode: "direct" } as const;
  await render(
    <AppContext value={app}>
      <NewMemoSectionDialog dialog={{ type: "new-memo-section", source }} onClose={() => undefined} />
    </AppContext>,
  );
  const title = page.getByLabelText("Название раздела");
  await title.fill("Важное");
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByText(/Проверьте соединение/)).toBeVisible();
  await expect.element(title).toHaveValue("Важное");
});
