import { useState } from "react";
import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { cdp, page, userEvent } from "vitest/browser";
import { TextAreaField, TextField } from "./Field.tsx";
import "../base.css";

test("a number stays as it was typed while the page is scrolled over it", async () => {
  await render(
    <div style={{ height: 3000 }} onWheel={() => {}}>
      <TextField label="Минут" type="number" defaultValue={75} />
    </div>,
  );
  const field = page.getByLabelText("Минут");
  await field.click();
  await userEvent.wheel(field, { delta: { y: 100 } });
  await expect.poll(() => scrollY).toBeGreaterThan(0);
  await expect.element(field).toHaveValue(75);
});

test.each(["TextField", "TextAreaField"])("a pasted text that does not fit a %s says so", async (kind) => {
  function Description() {
    const [value, setValue] = useState("");
    const field = { label: "Описание", maxLength: 10, value };
    return kind === "TextField" ? (
      <TextField {...field} onChange={({ target }) => setValue(target.value)} />
    ) : (
      <TextAreaField {...field} onChange={({ target }) => setValue(target.value)} />
    );
  }
  await render(<Description />);
  const field = page.getByLabelText("Описание");
  await field.click();
  await cdp().send("Input.insertText", { text: "Повестка на понедельник" });
  await expect.element(field).toHaveValue("Повестка н");
  await expect
    .element(page.getByRole("alert"))
    .toHaveTextContent("Сюда помещается не больше 10 знаков. Проверьте, всё ли вошло.");
});

test("what one types on while a field is saved goes to what comes then, or into the field if that fails", async () => {
  const message = page.getByLabelText("Сообщение");
  const passOn = () => (message.element() as HTMLElement).focus();
  const thread = (state?: "open" | "saving") => (
    <>
      <TextField label="Сообщение" />
      <button type="button" onKeyDown={passOn}>
        Создать
      </button>
      {state && (
        <form onSubmit={(event) => event.preventDefault()}>
          <TextField label="Название" readOnly={state === "saving"} />
          <button type="submit">Сохранить</button>
        </form>
      )}
    </>
  );
  const { rerender } = await render(thread("open"));
  const title = page.getByLabelText("Название");
  await title.click();
  await rerender(thread("saving"));
  await userEvent.keyboard("a{Enter}b");
  await rerender(thread("open"));
  await expect.element(title).toHaveValue("ab");

  await page.getByText("Сохранить").click();
  await rerender(thread("saving"));
  await userEvent.keyboard("c d");
  page.getByText("Создать").element().focus();
  await rerender(thread());
  await expect.element(message).toHaveValue("c d");
});

test("a field that a double click has opened keeps the caret, and the choices around it stay as they are", async () => {
  const change = vi.fn();
  const place = { position: "fixed", inset: 0 } as const;
  function Name() {
    const [isOpen, setOpen] = useState(false);
    if (!isOpen) return <button style={place} onClick={() => setOpen(true)} />;
    return (
      <>
        <input type="checkbox" style={place} onChange={change} />
        <TextField label="Имя" autoFocus />
      </>
    );
  }
  await render(<Name />);
  await page.getByRole("button").dblClick();
  await expect.element(page.getByLabelText("Имя")).toHaveFocus();
  expect(change).not.toHaveBeenCalled();
});
