import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { page } from "vitest/browser";
import { AppContext } from "../../runtime/context.ts";
import { createAppRuntime } from "../../runtime/runtime.ts";
import { deleteTypedCopies, useTyped } from "./useTyped.ts";

function AgentForm({ id }: { id: string }) {
  const { typed, type, forget } = useTyped<{ text: string; token: string }>(`agent:${id}`, "token");
  return (
    <>
      <input aria-label="Инструкция" value={typed.text ?? ""} onChange={({ target }) => type({ text: target.value })} />
      <input aria-label="Токен" value={typed.token ?? ""} onChange={({ target }) => type({ token: target.value })} />
      <button onClick={forget}>Отмена</button>
    </>
  );
}

test("what is typed outlives a look elsewhere and a reload, its secrets only the look, until it is given up", async () => {
  const text = page.getByLabelText("Инструкция");
  const token = page.getByLabelText("Токен");
  const load = () => {
    const app = createAppRuntime([]);
    app.beginAccount("pavel");
    return (id: string) =>
      render(
        <AppContext value={app}>
          <AgentForm id={id} />
        </AppContext>,
      );
  };
  let open = load();
  let form = await open("lawyer");
  await text.fill("Отвечай кратко");
  await token.fill("perm-1");
  await form.unmount();

  form = await open("critic");
  await expect.element(text).toHaveValue("");
  await form.unmount();
  form = await open("lawyer");
  await expect.element(token).toHaveValue("perm-1");
  await form.unmount();

  open = load();
  form = await open("lawyer");
  await expect.element(text).toHaveValue("Отвечай кратко");
  await expect.element(token).toHaveValue("");
  expect(Object.values(sessionStorage).join()).not.toContain("perm-1");
  await page.getByRole("button", { name: "Отмена" }).click();
  await form.unmount();
  form = await load()("lawyer");
  await expect.element(text).toHaveValue("");

  await text.fill("Тайна");
  deleteTypedCopies(createAppRuntime([]), "pavel");
  expect(Object.values(sessionStorage).join()).not.toContain("Тайна");
});
