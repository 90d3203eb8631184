import { type ReactNode, useState } from "react";
import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { cdp, page, userEvent } from "vitest/browser";
import { Button } from "../controls/Button.tsx";
import { Modal } from "../overlays/Modal.tsx";
import { helpKeyboard } from "./helpKeyboard.ts";

vi.spyOn(navigator, "platform", "get").mockReturnValue("MacIntel");
helpKeyboard();

const button = (name: string) => page.getByRole("button", { name });

/** `ask` puts a question between the press and the deletion. */
function List({ names, ask = false }: { names: string[]; ask?: boolean }) {
  const [left, setLeft] = useState(names);
  const [question, setQuestion] = useState("");
  const remove = (name: string) => {
    setLeft(left.filter((other) => other !== name));
    setQuestion("");
  };
  return (
    <section aria-label="Список">
      <ul>
        {left.map((name) => (
          <li key={name}>
            <Button onClick={() => (ask ? setQuestion(name) : remove(name))}>{name}</Button>
          </li>
        ))}
      </ul>
      {question && (
        <Modal aria-label="Удалить?" onDismiss={() => setQuestion("")}>
          <Button onClick={() => remove(question)}>Да</Button>
        </Modal>
      )}
    </section>
  );
}

test("a row that goes with the focus leaves it to its neighbour, and the last one to what is around", async () => {
  await render(<List names={["А", "Б", "В"]} />);
  button("Б").element().focus();
  await userEvent.keyboard("{Enter}");
  await expect.element(button("В")).toHaveFocus();
  await userEvent.keyboard("{Enter}");
  await expect.element(button("А")).toHaveFocus();
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByRole("region", { name: "Список" })).toHaveFocus();
});

test("so does one that goes together with the question about it", async () => {
  await render(<List names={["А", "Б"]} ask />);
  button("А").element().focus();
  await userEvent.keyboard("{Enter}");
  button("Да").element().focus();
  await userEvent.keyboard("{Enter}");
  await expect.element(button("Б")).toHaveFocus();
});

test("a focus that was given up stays so", async () => {
  const around = (list: ReactNode) => <section aria-label="Вокруг">{list}</section>;
  const { rerender } = await render(around(<List key="1" names={["А", "Б"]} />));
  button("А").element().focus();
  button("А").element().blur();
  await Promise.resolve();
  await rerender(around(<List key="2" names={["Б"]} />));
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(document.activeElement).toBe(document.body);
});

test("Shift+F10 opens context menus where the system has no key for them", async () => {
  const opened = vi.fn();
  await render(<Button onContextMenu={opened}>Папка</Button>);
  button("Папка").element().focus();
  await userEvent.keyboard("{Shift>}{F10}{/Shift}");
  expect(opened).toHaveBeenCalledOnce();
});

function Form() {
  const [title, setTitle] = useState("");
  const [code, setCode] = useState("");
  const format = (text: string) => text.replaceAll("-", "").replace(/^(..)(?=.)/, "$1-");
  return (
    <>
      <input aria-label="Название" value={title} onChange={({ target }) => setTitle(target.value)} />
      <input aria-label="Код" value={code} onChange={({ target }) => setCode(format(target.value))} />
      <Button onClick={() => setTitle("Отчёт")}>Другая встреча</Button>
    </>
  );
}

test("an undo stays in its field, which finds its own steps again after others were made elsewhere", async () => {
  await render(<Form />);
  const title = page.getByLabelText("Название");
  const code = page.getByLabelText("Код");
  await title.click();
  await vi.dynamicImportSettled();
  await userEvent.keyboard("Планёрка{Control>}a{/Control}{Delete}");
  await code.click();
  await userEvent.keyboard("1234{Control>}zz{/Control}");
  await expect.element(code).toHaveValue("");
  await expect.element(title).toHaveValue("");

  await title.click();
  await userEvent.keyboard("{Control>}z{/Control}");
  await expect.element(title).toHaveValue("Планёрка");
  await userEvent.keyboard("{End}!{Control>}zz{/Control}");
  await expect.element(title).toHaveValue("");
  await userEvent.keyboard("{Control>}yy{/Control}");
  await expect.element(title).toHaveValue("Планёрка!");
  await code.click();
  await userEvent.keyboard("{Control>}{Shift>}Z{/Shift}{/Control}");
  await expect.element(code).toHaveValue("12-34");

  await button("Другая встреча").click();
  await title.click();
  await userEvent.keyboard("{Control>}z{/Control}");
  await expect.element(title).toHaveValue("Отчёт");
});

test("a composed word is one step, and stays while the focus is elsewhere", async () => {
  await render(<Form />);
  const title = page.getByLabelText("Название");
  await title.click();
  await vi.dynamicImportSettled();
  for (const text of ["に", "にほ"])
    await cdp().send("Input.imeSetComposition", { text, selectionStart: text.length, selectionEnd: text.length });
  await cdp().send("Input.insertText", { text: "日本" });
  button("Другая встреча").element().focus();
  await userEvent.keyboard("{Control>}z{/Control}");
  await expect.element(title).toHaveValue("日本");
  await title.click();
  await userEvent.keyboard("{Control>}z{/Control}");
  await expect.element(title).toHaveValue("");
});

test("an undo shows what it changes, without a word to those who save a field that is left", async () => {
  const left = vi.fn();
  await render(<textarea className="input" aria-label="Заметки" defaultValue={"Строка\n".repeat(50)} onBlur={left} />);
  const notes = page.getByLabelText("Заметки");
  await notes.click();
  await vi.dynamicImportSettled();
  await userEvent.keyboard("{Control>}{Home}{/Control}!{Control>}{End}{/Control}");
  expect(notes.element().scrollTop).toBeGreaterThan(0);
  await userEvent.keyboard("{Control>}z{/Control}");
  await expect.poll(() => notes.element().scrollTop).toBe(0);
  expect(left).not.toHaveBeenCalled();
});
