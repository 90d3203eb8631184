import { expect, onTestFinished, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { page } from "vitest/browser";
import { type FailureTeller, useFormRequest } from "../../core/requests/useFormRequest.ts";
import { stayHeld } from "../../look/testing/stayHeld.ts";
import { AppContext } from "../../runtime/context.ts";
import { createAppRuntime } from "../../runtime/runtime.ts";
import { statusLine } from "../status/statusLine.ts";
import { createStatusHandlers } from "../status/statusHandlers.ts";
import { RivalEdit } from "./RivalEdit.tsx";
import { useTellFailure } from "./useTellFailure.ts";
import { useOldTyped } from "./oldTyped.ts";

const text = page.getByLabelText("Инструкция");
const token = page.getByLabelText("Токен");
const press = (name: string) => page.getByRole("button", { name }).click();

/** A form that its save may outlive. */
function Editor({ agent, save, stored = "" }: { agent: string; save?: Promise<void>; stored?: string }) {
  const { typed, type, forget, rival } = useOldTyped(`agent:${agent}`, { text: stored, token: "" }, "token");
  return (
    <>
      <input
        aria-label="Инструкция"
        value={typed.text ?? stored}
        onChange={({ target }) => type({ text: target.value })}
      />
      <input aria-label="Токен" value={typed.token ?? ""} onChange={({ target }) => type({ token: target.value })} />
      <button onClick={() => void save?.then(() => forget())}>Сохранить</button>
      <button onClick={() => void save?.then(() => forget(typed))}>Добавить</button>
      <button onClick={() => forget()}>Отмена</button>
      <RivalEdit rival={rival} />
    </>
  );
}

function openForms() {
  const app = createAppRuntime([{ handlers: { status: createStatusHandlers } }]);
  app.beginAccount("pavel");
  const open = (agent: string, save?: Promise<void>, stored?: string) =>
    render(
      <AppContext value={app}>
        <Editor agent={agent} save={save} stored={stored} />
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
  expect(app.slice(statusLine).get().notice).toBeNull();

  const second = await open("lawyer");
  await expect.element(text).toHaveValue("Отвечай кратко");
  await expect.element(token).toHaveValue("");
  expect(app.slice(statusLine).get().notice?.text).toContain("не сохранился");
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

test("what another tab has saved is gone from here too, but neither takes away what the other has typed", async () => {
  const key = "velmo.typed.pavel:form:agent:critic";
  const otherTab = document.body.appendChild(document.createElement("iframe")).contentWindow?.localStorage;
  localStorage.setItem(key, JSON.stringify({ typed: { text: "Отвечай кратко" }, base: { text: "" }, aside: {} }));
  await openForms().open("critic");
  await expect.element(text).toHaveValue("Отвечай кратко");
  otherTab?.setItem(key, JSON.stringify({ typed: { text: "Отвечай кратко, но ясно" } }));
  otherTab?.removeItem(key);
  await expect.element(text).toHaveValue("");

  await text.fill("Отвечай подробно");
  const told = new Promise((resolve) => addEventListener("storage", ({ newValue }) => newValue ?? resolve(null)));
  otherTab?.setItem(key, JSON.stringify({ typed: { text: "Спорь" } }));
  otherTab?.removeItem(key);
  await told;
  await expect.element(text).toHaveValue("Отвечай подробно");

  otherTab?.setItem(key, "Спорь");
  await press("Отмена");
  expect(localStorage.getItem(key)).toBe("Спорь");

  localStorage.removeItem(key);
  document.body.replaceChildren();
  await openForms().open("critic");
  localStorage.setItem(key, "Спорь");
  await press("Отмена");
  expect(localStorage.getItem(key), "nothing was typed here").toBe("Спорь");
});

test("a tab finds its own text after a reload, whatever another has typed, saved or left there", async () => {
  const key = "velmo.typed.pavel:form:agent:shared";
  const otherTab = document.body.appendChild(document.createElement("iframe")).contentWindow?.localStorage;
  const others = JSON.stringify({ typed: { text: "Спорь" } });
  let tab = openForms();
  await tab.open("shared");
  const reload = async () => {
    tab.app.endAccount();
    document.body.querySelectorAll("div").forEach((form) => form.remove());
    tab = openForms();
    await tab.open("shared");
  };
  await text.fill("Отвечай кратко");
  otherTab?.setItem(key, others);
  await reload();
  await expect.element(text).toHaveValue("Отвечай кратко");
  otherTab?.removeItem(key);
  await expect.poll(() => localStorage.getItem(key)).toContain("Отвечай кратко");

  // A closed tab leaves its text to the next.
  sessionStorage.clear();
  await reload();
  await expect.element(text).toHaveValue("Отвечай кратко");
  otherTab?.setItem(key, others);
  await press("Отмена");
  await reload();
  await expect.element(text).toHaveValue("");

  // Done with its own, it is where the next closed tab's is looked for.
  otherTab?.removeItem(key);
  await text.fill("Отвечай");
  await press("Отмена");
  otherTab?.setItem(key, others);
  await reload();
  await expect.element(text).toHaveValue("Спорь");
});

test("what a full storage has kept of a text does not come back after its save", async () => {
  const before = await openForms().open("full");
  await text.fill("Отвечай");
  vi.spyOn(Storage.prototype, "setItem").mockImplementation(() => {
    throw new DOMException("", "QuotaExceededError");
  });
  await text.fill("Отвечай кратко");
  vi.restoreAllMocks();
  await press("Отмена");
  before.container.remove();
  await openForms().open("full");
  await expect.element(text).toHaveValue("");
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

test("what was added is gone though its view, and so its token, went before the answer", async () => {
  const { open } = openForms();
  const saving = Promise.withResolvers<void>();
  const first = await open("lawyer", saving.promise);
  await text.fill("101");
  await token.fill("perm-1");
  await press("Добавить");
  await first.unmount();
  saving.resolve();
  await open("lawyer");
  await expect.element(text).toHaveValue("");
});

test("what is typed while the first text is being added stays", async () => {
  const { open } = openForms();
  const saving = Promise.withResolvers<void>();
  const first = await open("lawyer", saving.promise);
  await text.fill("101 ");
  await token.fill("perm-1");
  await press("Добавить");
  await text.fill("102");
  saving.resolve();
  await expect.element(token).toHaveValue("");
  await expect.element(text).toHaveValue("102");
  await first.unmount();
  await open("lawyer", undefined, "101");
  await expect.element(text).toHaveValue("102");
  expect(page.getByRole("status").query(), "one's own save is nobody else's").toBeNull();
});

test("a text that a colleague has replaced meanwhile says so, and neither is lost before a save", async () => {
  const openAfterReload = async (stored: string) => {
    document.body.replaceChildren();
    await openForms().open("editor", undefined, stored);
  };
  await openAfterReload("Отвечай");
  await text.fill("Отвечай кратко");
  await openAfterReload("Отвечай");
  await expect.element(text).toHaveValue("Отвечай кратко");
  expect(page.getByRole("status").query()).toBeNull();

  // It may come under a second press on the button that saves.
  const letGo = stayHeld();
  await openAfterReload("Спорь");
  await page.getByRole("button", { name: "Показать" }).click({ force: true });
  letGo();
  await expect.element(text).toHaveValue("Отвечай кратко");
  await token.fill("perm-3");
  await press("Показать");
  await expect.element(text).toHaveValue("Спорь");
  await expect.element(token).toHaveValue("perm-3");
  await openAfterReload("Спорь");
  await press("Вернуть");
  await expect.element(text).toHaveValue("Отвечай кратко");
  // Whoever has seen both has decided.
  await openAfterReload("Спорь");
  await expect.element(text).toHaveValue("Отвечай кратко");
  expect(page.getByRole("status").query()).toBeNull();

  await text.fill("Спорь");
  await openAfterReload("Молчи");
  await expect.element(text).toHaveValue("Молчи");
});

const REFUSED = "Не удалось сохранить. Попробуйте ещё раз.";

function openSavedForm(useTeller: () => FailureTeller & { forget?: () => void }) {
  const app = createAppRuntime([{ handlers: { status: createStatusHandlers } }]);
  app.beginAccount("pavel");
  const now = vi.spyOn(Date, "now").mockReturnValue(0);
  onTestFinished(() => void now.mockRestore());
  let answer = Promise.withResolvers<void>();
  function Form() {
    const form = useTeller();
    const { saving, error, run } = useFormRequest("Не удалось сохранить", form);
    return (
      <>
        <button onClick={() => void run(() => (answer = Promise.withResolvers<void>()).promise)}>Сохранить</button>
        <button onClick={form.forget}>Отмена</button>
        <output>{saving ? "Сохраняем" : error}</output>
      </>
    );
  }
  const shows = (words: string) => expect.element(page.getByRole("status")).toHaveTextContent(words);
  async function save() {
    await press("Сохранить");
    await shows("Сохраняем");
    return answer;
  }
  return {
    now,
    open: () => render(<Form />, { wrapper: ({ children }) => <AppContext value={app}>{children}</AppContext> }),
    shows,
    save,
    async refuse() {
      (await save()).reject(new Error("refused"));
      await shows(REFUSED);
    },
    errorText: () => app.slice(statusLine).get().errorText,
    dismiss: () => app.do.status.setErrorText(""),
  };
}

test.each([
  ["a form", () => useOldTyped("settings")],
  ["a page", useTellFailure],
])("whoever leaves %s before they can read there that a save has failed hears of it, once", async (_, useTeller) => {
  const { now, open, save, refuse, errorText, dismiss } = openSavedForm(useTeller);
  const read = await open();
  await refuse();
  now.mockReturnValue(5000);
  await read.unmount();
  expect(errorText()).toBe("");

  const unread = await open();
  await refuse();
  expect(errorText()).toBe("");
  await unread.unmount();
  expect(errorText()).toBe(REFUSED);
  dismiss();
  await (await open()).unmount();
  expect(errorText()).toBe("");

  const repeated = await open();
  await refuse();
  const second = await save();
  await repeated.unmount();
  expect(errorText(), "the second try may succeed").toBe("");
  second.reject(new Error("refused"));
  await expect.poll(errorText).toBe(REFUSED);
});

test("a refusal is no news to whoever has given the form up, or opened it again before it came", async () => {
  const { open, shows, save, refuse, errorText } = openSavedForm(() => useOldTyped("settings"));
  const givenUp = await open();
  await refuse();
  await press("Отмена");
  await givenUp.unmount();
  expect(errorText()).toBe("");

  const left = await open();
  const answer = await save();
  await left.unmount();
  const again = await open();
  answer.reject(new Error("refused"));
  await shows(REFUSED);
  expect(errorText()).toBe("");

  await again.unmount();
  expect(errorText()).toBe(REFUSED);
  await open();
  await save();
  expect(errorText(), "the next try may succeed").toBe("");
});
