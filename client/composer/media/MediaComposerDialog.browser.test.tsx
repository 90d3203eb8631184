import { StrictMode, useState } from "react";
import { beforeEach, expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import "../../look/base.css";
import { withFileEditMeta } from "../../core/media/editHistory.ts";
import { ensureFileEditMeta, getFileEditMeta } from "../../core/media/fileEditMeta.ts";
import { ImageEditorDialog } from "./ImageEditorDialog.tsx";
import { MediaComposerDialog } from "./MediaComposerDialog.tsx";

const button = (name: string) => page.getByRole("button", { name, exact: true });
const canvas = page.getByRole("img", { name: "Изображение целиком" });
const order = () =>
  expect.poll(() => [...document.querySelectorAll(".albumStrip > *")].map((frame) => frame.ariaLabel));

function dragOverStage() {
  const stage = page.elementLocator(document.querySelector(".photoStage") ?? expect.unreachable());
  return userEvent.dragAndDrop(stage, stage, {
    sourcePosition: { x: 300, y: 200 },
    targetPosition: { x: 200, y: 200 },
  });
}

beforeEach(() => page.viewport(1000, 760));

async function photo(name: string): Promise<File> {
  const blank = new OffscreenCanvas(300, 200);
  blank.getContext("2d");
  return ensureFileEditMeta(new File([await blank.convertToBlob()], name, { type: "image/png" }));
}

async function mount(initial: File[]) {
  const host = { onSend: vi.fn<(files: File[]) => void>(), onClose: vi.fn() };
  const draft = {
    caption: () => null,
    onTyping() {},
    intake: null,
    onAdd() {},
    onDiscard() {},
    onPreparing() {},
  };
  function Host() {
    const [files, setFiles] = useState(initial);
    return <MediaComposerDialog files={files} title="Чат" draft={draft} onChange={setFiles} {...host} />;
  }
  await render(
    <StrictMode>
      <Host />
    </StrictMode>,
  );
  await expect.element(button("Обрезать")).toBeEnabled();
  return {
    ...host,
    sent: () => vi.waitFor(() => host.onSend.mock.lastCall?.[0] ?? expect.unreachable(), 20_000),
  };
}

test("the order changes by drag and by menu, and a removal shows the neighbour", async () => {
  await mount(await Promise.all(["a", "b", "c", "d"].map(photo)));
  await userEvent.dragAndDrop(button("1. a"), button("3. c"));
  await order().toEqual(["1. b", "2. c", "3. a", "4. d"]);
  for (const item of ["Переместить позже", "Убрать a"]) {
    await button("Дополнительные действия").click();
    await page.getByRole("menuitem", { name: item }).click();
  }
  await order().toEqual(["1. b", "2. c", "3. d"]);
  await expect.element(button("3. d")).toHaveAttribute("aria-pressed", "true");
});

test("the keys go on working through edits, and send once", async () => {
  const { onSend, sent } = await mount([await photo("a")]);
  // It is meant for the caption.
  await userEvent.keyboard(" ");
  await button("Повернуть").click();
  await expect.element(button("Отменить правку")).toBeEnabled();
  await userEvent.keyboard("{Enter}");
  await expect.poll(() => (canvas.element() as HTMLCanvasElement).width).toBe(300);
  await button("Отменить правку").click();
  await expect.element(button("Повторить правку")).toBeEnabled();

  await button("Рисовать").click();
  await userEvent.keyboard("{Control>}{Enter}{/Control}");
  await button("Отмена").click();
  expect(onSend).not.toHaveBeenCalled();
  await userEvent.keyboard("{Enter}");
  expect((await sent()).map((file) => getFileEditMeta(file)?.recipe.rotation)).toEqual([90]);
  expect(onSend).toHaveBeenCalledOnce();
});

test("a text on the photo is typed on after it got another colour and size", async () => {
  await mount([await photo("a")]);
  await button("Текст").click();
  await button("Цвет: Синий").click();
  await userEvent.keyboard("Hi");
  await page.getByLabelText("Размер").click();
  await userEvent.keyboard("!");
  await expect.element(page.getByLabelText("Текст на изображении")).toHaveValue("Hi!");
});

test("Escape asks before it throws away what is drawn, and the tool's own cross does not", async () => {
  const { onClose } = await mount([await photo("a")]);
  await button("Рисовать").click();
  await dragOverStage();
  await userEvent.keyboard("{Escape}");
  await page.getByRole("alertdialog").getByRole("button", { name: "Отмена" }).click();
  await button("Отменить текущую правку").click();
  await expect.element(button("Рисовать")).toBeEnabled();
  expect(onClose).not.toHaveBeenCalled();
});

test("a broken picture is pointed out when sending, and can still go as a file", async () => {
  const broken = ensureFileEditMeta(new File(["no picture"], "broken.jpg", { type: "image/jpeg" }));
  const { onSend, sent } = await mount([await photo("a"), broken]);
  await button("Отправить · 2").click();
  await expect
    .element(page.getByRole("alert"))
    .toHaveTextContent("Не удалось открыть изображение. Можно отправить оригинальным файлом.");
  await expect.element(button("2. broken.jpg")).toHaveAttribute("aria-pressed", "true");
  expect(onSend).not.toHaveBeenCalled();

  await page.getByRole("radio", { name: "Оригинальные файлы" }).click();
  await expect.element(page.getByRole("alert")).not.toBeInTheDocument();
  await button("Отправить · 2").click();
  expect((await sent()).map((file) => getFileEditMeta(file)?.asFile)).toEqual([true, true]);
});

test("zooming keeps the spot under the pointer, and the space bar moves the picture instead of drawing", async () => {
  await mount([await photo("a")]);
  await button("Рисовать").click();
  const spotOf = ({ x, width }: DOMRect) => (300 - x) / width;
  const before = canvas.element().getBoundingClientRect();
  const pinch = { deltaY: -100, ctrlKey: true, clientX: 300, clientY: 300, bubbles: true, cancelable: true };
  canvas.element().dispatchEvent(new WheelEvent("wheel", pinch));
  await expect.element(button("Показать целиком")).toHaveTextContent("332%");
  const zoomed = canvas.element().getBoundingClientRect();
  expect(spotOf(zoomed)).toBeCloseTo(spotOf(before));

  await userEvent.keyboard("{Space>}");
  await dragOverStage();
  await userEvent.keyboard("{/Space}");
  expect(canvas.element().getBoundingClientRect().x).toBeCloseTo(zoomed.x - 100, -1);
  await expect.element(button("Убрать последний штрих")).toBeDisabled();
  await dragOverStage();
  await expect.element(button("Убрать последний штрих")).toBeEnabled();
});

test("a picture of a sent message is replaced by «Готово» alone, and not when it is untouched", async () => {
  const host = { onApply: vi.fn<(file: File) => Promise<void>>(), onClose: vi.fn() };
  await render(
    <ImageEditorDialog file={withFileEditMeta(await photo("a"), { prepared: true })} title="Чат" {...host} />,
  );
  await button("Готово").click();
  await expect.poll(() => host.onClose).toHaveBeenCalled();
  expect(host.onApply).not.toHaveBeenCalled();

  await button("Повернуть").click();
  await expect.element(button("Отменить правку")).toBeEnabled();
  await button("Отмена").click();
  expect(host.onApply).not.toHaveBeenCalled();
  await button("Готово").click();
  const handedOver = await vi.waitFor(() => host.onApply.mock.lastCall?.[0] ?? expect.unreachable(), 20_000);
  expect(getFileEditMeta(handedOver)?.recipe.rotation).toBe(90);
});
