import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { page } from "vitest/browser";
import { useEditor } from "./useEditor.ts";

function ListWithEditor() {
  const { opened, createButton, open, close } = useEditor<string>();
  return (
    <>
      {!opened && (
        <button ref={createButton} onClick={() => open()}>
          Добавить
        </button>
      )}
      {opened && (
        <button key={opened.turn} autoFocus onClick={close}>
          Отмена
        </button>
      )}
      <button onClick={() => open("А")}>Редактировать</button>
    </>
  );
}

test.each(["Редактировать", "Добавить"])("after the editor, the focus is on “%s” again", async (opener) => {
  await render(<ListWithEditor />);
  await page.getByRole("button", { name: opener }).click();
  await page.getByRole("button", { name: "Отмена" }).click();
  await expect.element(page.getByRole("button", { name: opener })).toHaveFocus();
});
