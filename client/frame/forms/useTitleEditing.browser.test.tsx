import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import { AppContext } from "../../runtime/context.ts";
import { createAppRuntime } from "../../runtime/runtime.ts";
import { createStatusHandlers } from "../status/statusHandlers.ts";
import { useTitleEditing } from "./useTitleEditing.ts";

const title = page.getByLabelText("Название");
const heading = page.getByRole("heading");
const edit = page.getByRole("button", { name: "Редактировать" });

function Place({ stored, rename }: { stored: string; rename: () => Promise<boolean> }) {
  const { editing, start, save, toggleBy, field } = useTitleEditing("place", stored, rename);
  return (
    <>
      <button {...toggleBy(editing ? save : start)}>Редактировать</button>
      {editing ? <input aria-label="Название" {...field} /> : <h2>{stored}</h2>}
      <input type="search" />
    </>
  );
}

function openPlaces(rename: () => Promise<boolean>) {
  const app = createAppRuntime([{ handlers: { status: createStatusHandlers } }]);
  app.beginAccount("pavel");
  return (stored: string) =>
    render(<Place stored={stored} rename={rename} />, {
      wrapper: ({ children }) => <AppContext value={app}>{children}</AppContext>,
    });
}

test("whoever looks elsewhere during a slow save finds the title still closed to letters, and then saved", async () => {
  const answer = Promise.withResolvers<boolean>();
  const rename = vi.fn(() => answer.promise);
  const open = openPlaces(rename);
  const first = await open("Смена");
  await edit.click();
  await title.fill("Дежурство");
  await userEvent.keyboard("{Enter}");
  await first.unmount();

  const second = await open("Смена");
  await expect.element(title).toHaveValue("Дежурство");
  await expect.element(title).toHaveAttribute("readonly");
  await title.click();
  await userEvent.keyboard("{Enter}");
  expect(rename).toHaveBeenCalledOnce();
  await second.rerender(<Place stored="Дежурство" rename={rename} />);
  answer.resolve(true);
  await expect.element(heading).toHaveTextContent("Дежурство");
});

test("Escape closes the field only while nothing is typed", async () => {
  await openPlaces(async () => false)("Смена");
  await edit.click();
  await title.fill("Дежурство");
  await userEvent.keyboard("{Escape}");
  await expect.element(title).toHaveValue("Дежурство");
  await title.fill("Смена");
  await userEvent.keyboard("{Escape}");
  await expect.element(heading).toBeVisible();
});

test("a double click on its button opens the field for the letters that follow", async () => {
  await openPlaces(async () => false)("Смена");
  await edit.dblClick();
  await expect.element(title).toHaveFocus();
});

test("after a save the focus is on the button, unless one is writing elsewhere by then", async () => {
  let answer = Promise.withResolvers<boolean>();
  await openPlaces(() => answer.promise)("Смена");
  const search = page.getByRole("searchbox");
  for (const writesOn of [false, true]) {
    answer = Promise.withResolvers();
    await edit.click();
    await title.fill("Дежурство");
    await userEvent.keyboard("{Enter}");
    if (writesOn) await search.click();
    answer.resolve(true);
    await expect.element(heading).toBeVisible();
    await expect.element(writesOn ? search : edit).toHaveFocus();
  }
});
