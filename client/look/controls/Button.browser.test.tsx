import type { ReactNode } from "react";
import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import { MenuItem } from "../overlays/Menu.tsx";
import { ListRow } from "../surfaces/ListRow.tsx";
import { Button } from "./Button.tsx";

test.each<[string, (isWorking: boolean, press: () => void) => ReactNode]>([
  ["a busy button", (busy, press) => <Button type="submit" busy={busy} onClick={press} />],
  ["a disabled button", (disabled, press) => <Button type="submit" disabled={disabled} onClick={press} />],
  ["a disabled row", (disabled, press) => <ListRow title="Сохранить" disabled={disabled} onClick={press} />],
  ["a disabled menu item", (disabled, press) => <MenuItem role="button" disabled={disabled} onSelect={press} />],
])("%s keeps the focus that it had, and takes no press", async (_, control) => {
  const pressed = vi.fn();
  const form = (isWorking: boolean) => (
    <form onSubmit={(event) => (event.preventDefault(), pressed())}>
      {control(isWorking, pressed)}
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
