import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import { useTitleEditing } from "./useTitleEditing.ts";

test("a refused title stays in its field, and Escape gives it up", async () => {
  function Place() {
    const { editing, toggleRef, start, field } = useTitleEditing("Смена", async () => false);
    return (
      <>
        <button ref={toggleRef} onClick={start}>
          Редактировать
        </button>
        {editing ? <input aria-label="Название" {...field} /> : <h2>Смена</h2>}
      </>
    );
  }
  await render(<Place />);
  const edit = page.getByRole("button", { name: "Редактировать" });
  const title = page.getByLabelText("Название");
  await edit.click();
  await expect.element(title).toHaveValue("Смена");
  await title.fill("Дежурство");
  await userEvent.keyboard("{Enter}");
  await expect.element(title).toHaveValue("Дежурство");
  await userEvent.keyboard("{Escape}");
  await expect.element(page.getByRole("heading")).toHaveTextContent("Смена");
  await expect.element(edit).toHaveFocus();
});
