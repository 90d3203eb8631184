import { StrictMode, useState } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { cdp, page, userEvent } from "vitest/browser";
import "../base.css";
import { TextField } from "../controls/Field.tsx";
import { heedSinglePresses } from "../controls/heedSinglePresses.ts";
import { Segments } from "../controls/Segments.tsx";
import { Dialog } from "./Dialog.tsx";
import type { Anchor } from "./floating.ts";
import { Menu, MenuItem, SubmenuTrigger } from "./Menu.tsx";
import { Popover } from "./Popover.tsx";
import { askToConfirm } from "./questions.tsx";
import { Tooltip } from "./Tooltip.tsx";

heedSinglePresses();

const button = (name: string) => page.getByRole("button", { name });
const item = (name: string) => page.getByRole("menuitem", { name });
const openMenus = () => page.getByRole("menu").elements().length;

function Actions({ at, onChoose = () => {} }: { at?: Anchor; onChoose?: (name: string) => void }) {
  const [anchor, setAnchor] = useState<Anchor | null>(null);
  const entry = (name: string, disabled = false) => (
    <MenuItem disabled={disabled} onSelect={() => onChoose(name)}>
      {name}
    </MenuItem>
  );
  return (
    <StrictMode>
      <button onClick={(event) => setAnchor(anchor ? null : (at ?? event.currentTarget))}>Действия</button>
      {anchor && (
        <Menu anchor={anchor} label="Действия" onClose={() => setAnchor(null)}>
          {entry("Ответить")}
          {entry("Выбрать", true)}
          <SubmenuTrigger label="Закрепить">{entry("Для всех")}</SubmenuTrigger>
          {entry("Удалить")}
        </Menu>
      )}
    </StrictMode>
  );
}

test("a menu is walked by keys, closes a level at a time and gives the focus back", async () => {
  await render(<Actions />);
  await userEvent.keyboard("{Tab}{Enter}");
  const walk = [
    ["{ArrowUp}", "Удалить"],
    ["{ArrowDown}{ArrowDown}", "Закрепить"],
    ["{ArrowRight}", "Для всех"],
    ["{Escape}", "Закрепить"],
    ["{Enter}{ArrowLeft}{Home}", "Ответить"],
  ] as const;
  for (const [keys, focused] of walk) {
    await userEvent.keyboard(keys);
    await expect.element(item(focused)).toHaveFocus();
  }
  await userEvent.keyboard("{Escape}");
  await expect.element(button("Действия")).toHaveFocus();
  expect(openMenus()).toBe(0);
});

test("letters typed over an open menu choose there, and none reaches the field behind it", async () => {
  await render(<TextField label="Сообщение" />);
  const field = page.getByLabelText("Сообщение");
  await field.click();
  await render(
    <Menu anchor={{ x: 0, y: 0 }} label="Действия" onClose={() => {}}>
      <MenuItem onSelect={() => {}}>Reply</MenuItem>
      <MenuItem onSelect={() => {}}>Forward</MenuItem>
    </Menu>,
  );
  await userEvent.keyboard("fo");
  await expect.element(item("Forward")).toHaveFocus();
  await expect.element(field).toHaveValue("");
  await item("Reply").hover();
  await expect.element(item("Reply")).toHaveFocus();
  expect(item("Reply").element().matches(":focus-visible")).toBe(false);
});

test("a choice in a submenu, a press outside and a second press on the anchor close the whole menu", async () => {
  const onChoose = vi.fn();
  await render(<Actions onChoose={onChoose} />);
  await button("Действия").click();
  await item("Закрепить").hover();
  await item("Для всех").click();
  expect(onChoose).toHaveBeenCalledExactlyOnceWith("Для всех");
  await expect.element(button("Действия")).toHaveFocus();

  for (const close of [
    () => userEvent.click(document.body, { position: { x: 600, y: 5 } }),
    () => button("Действия").click(),
  ]) {
    await button("Действия").click();
    expect(openMenus()).toBe(1);
    await close();
    await expect.poll(openMenus).toBe(0);
  }
});

test("Tab leads through a popover, and on to what follows its button", async () => {
  await render(["Смайлики", "Отправить"].map((name) => <button key={name}>{name}</button>));
  await render(
    <Popover anchor={button("Смайлики").element()} label="Смайлики" onClose={() => {}}>
      <button>Улыбка</button>
    </Popover>,
  );
  for (const name of ["Улыбка", "Отправить"]) {
    await userEvent.keyboard("{Tab}");
    await expect.element(button(name)).toHaveFocus();
  }
});

test("a menu in the window's corner stands beside the pointer, and never with its last row right above it", async () => {
  const at = { x: innerWidth - 20, y: innerHeight - 40 };
  await render(<Actions at={at} />);
  await button("Действия").click();
  const box = page.getByRole("menu").element().getBoundingClientRect();
  expect(box.right).toBeCloseTo(at.x, -0.5);
  expect(box.bottom).toBeGreaterThan(at.y);
  expect(box.bottom).toBeLessThan(innerHeight);
});

test("a menu stays open beside its button while the page scrolls", async () => {
  await render(
    <div style={{ width: 500, overflow: "auto" }} data-testid="strip">
      <div style={{ width: 900, paddingLeft: 300 }}>
        <Actions />
      </div>
    </div>,
  );
  await button("Действия").click();
  const menuLeft = () => page.getByRole("menu").element().getBoundingClientRect().left;
  const before = menuLeft();
  page.getByTestId("strip").element().scrollLeft = 100;
  await expect.poll(menuLeft).toBe(before - 100);
});

test("whoever writes on after a dialog or a popover does so where they were", async () => {
  await render(<div role="textbox" aria-label="Сообщение" contentEditable suppressContentEditableWarning />);
  const editor = page.getByRole("textbox", { name: "Сообщение" });
  await userEvent.click(editor);
  const search = <input aria-label="Поиск" data-autofocus />;
  const openers = [
    (onClose: () => void) => (
      <Dialog title="Папка" closeLabel="Закрыть" onClose={onClose}>
        {search}
      </Dialog>
    ),
    (onClose: () => void) => (
      <Popover anchor={{ x: 0, y: 0 }} label="Смайлики" onClose={onClose}>
        {search}
      </Popover>
    ),
  ];
  for (const open of openers) {
    await userEvent.keyboard("a");
    const overlay = await render(open(() => void overlay.unmount()));
    await userEvent.keyboard("x{Escape}");
    await expect.element(editor).toHaveFocus();
    await userEvent.keyboard("b");
  }
  await expect.element(editor).toHaveTextContent("abab");

  // A refused message may come back into the editor meanwhile.
  const overlay = await render(openers[1]?.(() => void overlay.unmount()));
  editor.element().innerHTML = "<p>back</p>";
  await userEvent.keyboard("{Escape}!");
  await expect.element(editor).toHaveTextContent("back!");
});

test("a dialog starts in its field, lets a menu work above it, and stays while it may not be dismissed", async () => {
  const onClose = vi.fn();
  const dialog = (dismissible: boolean) => (
    <StrictMode>
      <Dialog title="Папка" closeLabel="Закрыть" onClose={onClose} dismissible={dismissible}>
        <TextField label="Название" />
        <Actions />
      </Dialog>
    </StrictMode>
  );
  const { rerender } = await render(dialog(false));
  await expect.element(page.getByLabelText("Название")).toHaveFocus();
  await userEvent.keyboard("{Escape}{Escape}");
  await rerender(dialog(true));
  await button("Действия").click();
  await expect.element(item("Ответить")).toHaveFocus();
  await userEvent.keyboard("{Escape}");
  expect(onClose).not.toHaveBeenCalled();
  await userEvent.keyboard("{Escape}");
  expect(onClose).toHaveBeenCalledOnce();
});

test.each<[string, boolean, (abort: AbortController) => unknown, boolean]>([
  ["Enter", false, () => userEvent.keyboard("{Enter}"), true],
  ["Enter, when something would be lost", true, () => userEvent.keyboard("{Enter}"), false],
  ["Escape", false, () => userEvent.keyboard("{Escape}"), false],
  ["its signal", false, (abort) => abort.abort(), false],
])("a question is answered by %s", async (_, danger, answer, expected) => {
  await render(<button>Удалить</button>);
  await button("Удалить").click();
  const abort = new AbortController();
  const asked = askToConfirm({ title: "Удалить чат?", text: "Переписка исчезнет.", danger, signal: abort.signal });
  await expect.element(page.getByRole("alertdialog", { name: "Удалить чат?" })).toBeVisible();
  await answer(abort);
  expect(await asked).toBe(expected);
  expect(document.querySelector("dialog")).toBeNull();
  await expect.element(button("Удалить")).toHaveFocus();
});

test("the double click that opens a dialog does not dismiss it; the next press beside it does", async () => {
  function Asking() {
    const [isOpen, setOpen] = useState(false);
    return (
      <>
        <button onClick={() => setOpen(true)}>Удалить</button>
        {isOpen && (
          <Dialog title="Удалить папку?" onClose={() => setOpen(false)}>
            <TextField label="Название" />
          </Dialog>
        )}
      </>
    );
  }
  await render(<Asking />);
  const dialog = page.getByRole("dialog");
  await button("Удалить").dblClick();
  await expect.element(dialog.getByLabelText("Название")).toHaveFocus();
  await dialog.click({ position: { x: -5, y: 5 }, force: true });
  await expect.element(dialog).not.toBeInTheDocument();
});

test("the keyboard reaches a tooltip, and arrows choose among segments", async () => {
  const onChange = vi.fn();
  const options = [14, 15, 16].map((value) => ({ value, label: value, disabled: value === 16 }));
  await render(
    <>
      <Tooltip text="На связи">{(trigger) => <button {...trigger}>Связь</button>}</Tooltip>
      <Segments label="Размер" options={options} value={15} onChange={onChange} />
    </>,
  );
  await userEvent.keyboard("{Shift}");
  (button("Связь").element() as HTMLElement).focus();
  await expect.element(button("Связь")).toHaveAccessibleDescription("На связи");
  await userEvent.keyboard("{Tab}{ArrowRight}");
  expect(onChange).toHaveBeenCalledExactlyOnceWith(14);
  expect(page.getByRole("tooltip").query()).toBeNull();
});

test("high contrast shows where a popover ends, and what is chosen in it", async () => {
  const emulate = (value: string) =>
    cdp().send("Emulation.setEmulatedMedia", { features: [{ name: "forced-colors", value }] });
  onTestFinished(async () => void (await emulate("none")));
  await emulate("active");
  const options = ["Светлая", "Тёмная"].map((value) => ({ value, label: value }));
  await render(
    <Popover anchor={{ x: 0, y: 0 }} label="Тема" onClose={() => {}}>
      <Segments label="Тема" options={options} value="Тёмная" onChange={() => {}} />
    </Popover>,
  );
  await page.getByRole("radio", { name: "Тёмная" }).click();
  const edges = [".popover", "[aria-checked=true]", "[aria-checked=false]"].map((selector) => {
    const { outlineStyle, outlineColor } = getComputedStyle(document.querySelector(selector) as Element);
    return outlineStyle === "solid" && outlineColor;
  });
  expect(edges).toEqual(["rgb(0, 0, 0)", "rgb(0, 0, 0)", false]);
});
