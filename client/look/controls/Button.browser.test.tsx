import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import { Button } from "./Button.tsx";

test.each(["busy", "disabled"])("a button that becomes %s keeps the focus and takes no press", async (state) => {
  const pressed = vi.fn();
  const form = (isWorking: boolean) => (
    <form onSubmit={(event) => (event.preventDefault(), pressed())}>
      <Button type="submit" {...{ [state]: isWorking }} onClick={pressed}>
        Сохранить
      </Button>
      <input />
    </form>
  );
  const screen = await render(form(false));
  const button = page.getByRole("button").element();
  button.focus();
  await screen.rerender(form(true));
  await userEvent.keyboard("{Enter}");
  expect([document.activeElement, pressed.mock.calls]).toEqual([button, []]);

  await userEvent.keyboard("{Tab}");
  await expect.poll(() => button.matches(":disabled")).toBe(true);
});
