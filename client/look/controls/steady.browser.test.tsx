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
          {name.split("|").map((label, index) => (
            <button key={index} type="button" onClick={() => press(label)}>
              {label}
            </button>
          ))}
        </li>
      ))}
    </ul>
  </div>
);

test.each([
  ["a button that says something else now", ["a: снять", "b"], "a: снять", ["b"]],
  ["one that has moved up", ["b"], "b", []],
  ["one that has just come into its row", ["a: взять", "b|c"], "c", ["a: взять"]],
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

test("in a long list, a row that has moved takes no press yet, and one that scrolls into view does", async () => {
  press.mockClear();
  const rows = (...places: [string, number][]) => (
    <ul>
      {places.map(([name, place]) => (
        <li key={name} aria-posinset={place}>
          <button ref={steady} type="button" onClick={() => press(name)}>
            {name}
          </button>
        </li>
      ))}
    </ul>
  );
  const { rerender } = await render(rows(["a", 1], ["b", 2], ["c", 3]));
  const letGo = stayHeld();
  await rerender(rows(["b", 1], ["c", 3], ["d", 4]));
  for (const name of ["b", "c", "d"]) await page.getByRole("button", { name }).click({ force: true });
  expect(press.mock.calls.flat()).toEqual(["c", "d"]);
  letGo();
});
