import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import { Dialog } from "../../look/overlays/Dialog.tsx";
import { AppContext } from "../../runtime/context.ts";
import { createAppRuntime } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";
import { lazyDialog } from "./lazyDialog.tsx";

const place = defineSlice("place", "device", () => ({ isOpen: false }));

function Search() {
  return (
    <Dialog title="Новый чат" onClose={() => {}}>
      <input className="input" aria-label="Имя" />
    </Dialog>
  );
}

test("what is typed while a dialog loads goes into it, and not to the chat behind", async () => {
  const app = createAppRuntime([]);
  const code = Promise.withResolvers<typeof Search>();
  const Slot = lazyDialog({ slice: place, isOpen: ({ isOpen }) => isOpen, load: () => code.promise, close: () => {} });
  await render(
    <AppContext value={app}>
      <textarea aria-label="Сообщение" autoFocus />
      <Slot />
    </AppContext>,
  );
  app.slice(place).set({ isOpen: true });
  await expect.element(page.getByRole("dialog")).toBeVisible();
  await userEvent.keyboard("Мари{Enter}");
  code.resolve(Search);
  await expect.element(page.getByLabelText("Имя")).toHaveValue("Мари");
  expect(document.querySelector("textarea")?.value).toBe("");
});
