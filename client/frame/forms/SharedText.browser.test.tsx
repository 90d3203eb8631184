import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import { SharedText } from "./SharedText.tsx";

test("whoever has put the caret into a shared text writes there, whatever others save", async () => {
  const onEdit = vi.fn();
  const show = (stored: string) => <SharedText stored={stored} onEdit={onEdit} />;
  const { rerender } = await render(show("План\nТираж"));
  const field = page.getByRole("textbox");
  await field.click();
  await userEvent.keyboard("{ArrowUp}{ArrowUp}{End}");
  await rerender(show("Факты\nПлан\nТираж"));
  await userEvent.keyboard("!");
  expect(onEdit).toHaveBeenCalledWith({ text: "План!\nТираж", base: "План\nТираж" });
  // As after a save of what was typed.
  await rerender(show("Факты\nПлан!\nТираж"));
  await userEvent.keyboard("!");
  expect(onEdit).toHaveBeenLastCalledWith({ text: "План!!\nТираж", base: "План!\nТираж" });
  await userEvent.tab();
  await expect.element(field).toHaveValue("Факты\nПлан!\nТираж");
});
