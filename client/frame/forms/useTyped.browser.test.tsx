import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { page } from "vitest/browser";
import { AppContext } from "../../runtime/context.ts";
import { createAppRuntime } from "../../runtime/runtime.ts";
import { useTyped } from "./useTyped.ts";

const text = page.getByLabelText("Инструкция");
const token = page.getByLabelText("Токен");
const press = (name: string) => page.getByRole("button", { name }).click();

/** A form that its save may outlive. */
function Editor({ agent, save }: { agent: string; save?: Promise<void> }) {
  const { typed, type, forget } = useTyped<{ text: string; token: string }>(`agent:${agent}`, "token");
  return (
    <>
      <input aria-label="Инструкция" value={typed.text ?? ""} onChange={({ target }) => type({ text: target.value })} />
      <input aria-label="Токен" value={typed.token ?? ""} onChange={({ target }) => type({ token: target.value })} />
      <button onClick={() => void save?.then(() => forget())}>Сохранить</button>
      <button onClick={() => void save?.then(() => forget(typed))}>Добавить</button>
      <button onClick={() => forget()}>Отмена</button>
    </>
  );
}

function openForms() {
  const app = createAppRuntime([]);
  app.beginAccount("pavel");
  const open = (agent: string, save?: Promise<void>) =>
    render(
      <AppContext value={app}>
        <Editor agent={agent} save={save} />
      </AppContext>,
    );
  return { app, open };
}

test("typed text waits on its own page, without its secrets, until it is given up or somebody else signs in", async () => {
  const { app, open } = openForms();
  const first = await open("lawyer");
  await text.fill("Отвечай кратко");
  await token.fill("perm-1");
  await first.unmount();

  const other = await open("critic");
  await expect.element(text).toHaveValue("");
  await other.unmount();

  const second = await open("lawyer");
  await expect.element(text).toHaveValue("Отвечай кратко");
  await expect.element(token).toHaveValue("");
  await press("Отмена");
  await expect.element(text).toHaveValue("");
  await text.fill("Отвечай подробно");
  await second.unmount();

  app.beginAccount("marina");
  await open("lawyer");
  await expect.element(text).toHaveValue("");
});

test("typed text outlives its page, and none of its secrets ever reaches the device", async () => {
  const before = await openForms().open("editor");
  await text.fill("Отвечай по делу");
  await token.fill("perm-2");
  expect(Object.values(localStorage).join()).not.toContain("perm-2");
  before.container.remove();

  const after = await openForms().open("editor");
  await expect.element(text).toHaveValue("Отвечай по делу");
  await press("Отмена");
  after.container.remove();
  await openForms().open("editor");
  await expect.element(text).toHaveValue("");
});

test("what another tab has saved is gone from here too, but not a text that was typed here", async () => {
  const key = "velmo.typed.pavel:form:agent:critic";
  const otherTab = document.body.appendChild(document.createElement("iframe")).contentWindow?.localStorage;
  localStorage.setItem(key, JSON.stringify({ text: "Отвечай кратко" }));
  await openForms().open("critic");
  await expect.element(text).toHaveValue("Отвечай кратко");
  otherTab?.removeItem(key);
  await expect.element(text).toHaveValue("");

  await text.fill("Отвечай подробно");
  const told = new Promise((resolve) => addEventListener("storage", ({ newValue }) => newValue ?? resolve(null)));
  otherTab?.setItem(key, JSON.stringify({ text: "Спорь" }));
  otherTab?.removeItem(key);
  await told;
  await expect.element(text).toHaveValue("Отвечай подробно");
});

test("a save that ends after its page was left, or opened again, leaves a fresh form", async () => {
  const { open } = openForms();
  const saving = Promise.withResolvers<void>();
  const first = await open("lawyer", saving.promise);
  await text.fill("Отвечай кратко");
  await press("Сохранить");
  await first.unmount();
  await open("lawyer");
  await expect.element(text).toHaveValue("Отвечай кратко");
  saving.resolve();
  await expect.element(text).toHaveValue("");
});

test("what is typed while the first text is being added stays", async () => {
  const { open } = openForms();
  const saving = Promise.withResolvers<void>();
  await open("lawyer", saving.promise);
  await text.fill("101");
  await press("Добавить");
  await text.fill("102");
  saving.resolve();
  await saving.promise;
  await expect.element(text).toHaveValue("102");
});
