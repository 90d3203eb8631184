import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import { AppContext } from "../../runtime/context.ts";
import { later } from "../../runtime/later.ts";
import { createAppRuntime } from "../../runtime/runtime.ts";
import { newMemoSection } from "./newMemoSection.ts";
import { NewMemoSectionDialog } from "./NewMemoSectionDialog.tsx";

test("a title stays in its field when the code that would save it can't be fetched", async () => {
  const app = createAppRuntime([{ handlers: { memo: later(() => Promise.reject(new TypeError("Failed to fetch"))) } }]);
  app.slice(newMemoSection).set({ source: { conversationId: "chat", messageIds: ["m1"], mode: "direct" } });
  await render(
    <AppContext value={app}>
      <NewMemoSectionDialog />
    </AppContext>,
  );
  const title = page.getByLabelText("Название раздела");
  await title.fill("Важное");
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByText(/Проверьте соединение/)).toBeVisible();
  await expect.element(title).toHaveValue("Важное");
});
