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

async function openSlowly() {
  const app = createAppRuntime([]);
  const code = Promise.withResolvers<typeof Search>();
  const Slot = lazyDialog({
    slice: place,
    isOpen: ({ isOpen }) => isOpen,
    load: () => code.promise,
    close: () => app.slice(place).set({ isOpen: false }),
  });
  await render(
    <AppContext value={app}>
      <textarea aria-label="Сообщение" autoFocus />
      <Slot />
    </AppContext>,
  );
  app.slice(place).set({ isOpen: true });
  await expect.element(page.getByRole("dialog")).toBeVisible();
  return code;
}

test("what is typed while a dialog loads goes into it, and not to the chat behind", async () => {
  const code = await openSlowly();
  await userEvent.keyboard("Мари{Enter}");
  code.resolve(Search);
  await expect.element(page.getByLabelText("Имя")).toHaveValue("Мари");
  expect(document.querySelector("textarea")?.value).toBe("");
});

test("a dialog that never loads is left by a press beside it", async () => {
  await openSlowly();
  await userEvent.click(document.body, { position: { x: 5, y: 5 }, force: true });
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
});
