import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import { holdLetters } from "./holdLetters.ts";

test("letters wait through a double click, and not for what one has turned away from", async () => {
  let passLetters: (() => void) | undefined;
  await render(
    <>
      <button type="button" onClick={() => (passLetters ??= holdLetters())}>
        Переслать
      </button>
      <input aria-label="Поиск" />
    </>,
  );
  const field = page.getByLabelText("Поиск");
  await page.getByRole("button").dblClick();
  field.element().focus();
  await userEvent.keyboard("a");
  await expect.element(field).toHaveValue("");
  await field.click();
  await expect.element(field).toHaveValue("a");

  // The first never comes.
  const passNext = holdLetters();
  await userEvent.keyboard("b");
  passNext();
  await expect.element(field).toHaveValue("ab");
});
