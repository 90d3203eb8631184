import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { page } from "vitest/browser";
import { stayHeld } from "../testing/stayHeld.ts";
import { steady } from "./steady.ts";

const press = vi.fn();
const list = (...names: string[]) => (
  <div onClick={() => press("behind")}>
    <ul ref={steady} onClick={(event) => event.stopPropagation()}>
      {names.map((name) => (
        <li key={name.slice(0, 1)}>
          <button type="button" onClick={() => press(name)}>
            {name}
          </button>
        </li>
      ))}
    </ul>
  </div>
);

test.each([
  ["a button that says something else now", ["a: снять", "b"], "a: снять", ["b"]],
  ["one that has moved up", ["b"], "b", []],
])("%s takes no press yet, and lets none through", async (_, names, changed, others) => {
  press.mockClear();
  const { rerender } = await render(list("a: взять", "b"));
  const letGo = stayHeld();
  await rerender(list(...names));
  const button = page.getByRole("button", { name: changed, exact: true });
  await button.click({ force: true });
  expect(press).not.toHaveBeenCalled();
  for (const name of others) await page.getByRole("button", { name, exact: true }).click();
  letGo();
  await button.click();
  expect(press.mock.calls.flat()).toEqual([...others, changed]);
});
