import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import "../../../look/base.css";
import { type DrawingAction, drawnBy, EMPTY_DRAWING } from "../drawingReducer.ts";
import { DrawingSession, type DrawingSessionState } from "../DrawingSession.ts";
import type { DrawingMark, DrawingPoint } from "../markRules.ts";
import { AnnotationLayer } from "./AnnotationLayer.tsx";

/** A surface that keeps its own marks, as a presenter's does. */
class OwnSession extends DrawingSession {
  readonly self = "me";
  readonly source = "screen";
  readonly owner = true;
  readonly actions: string[] = [];
  readonly pointed: DrawingPoint[] = [];
  readonly sync = vi.fn();
  readonly preview = vi.fn();
  #drawing = EMPTY_DRAWING;

  constructor(state: Partial<DrawingSessionState> = {}) {
    super({ ready: true, allowOthers: true, ...state });
  }

  get canDraw() {
    return this.state.ready;
  }

  command(action: DrawingAction, author = this.self) {
    this.actions.push(action.type);
    const drawing = drawnBy(author, action, this.#drawing, 80);
    if (!drawing || drawing === "refused") return;
    this.#drawing = drawing;
    this.update({ marks: drawing.marks });
  }

  point(point: DrawingPoint) {
    this.pointed.push(point);
  }

  change(state: Partial<DrawingSessionState>) {
    this.update(state);
  }
}

const button = (name: string) => page.getByRole("button", { name, exact: true });
const canvas = () => document.querySelector<HTMLElement>(".drawingCanvas");
const names = new Map([["olga", "Ольга"]]);

async function showLayer(session = new OwnSession(), fields: { active?: boolean; sheet?: boolean } = {}) {
  const onClose = vi.fn();
  const host = document.body.appendChild(document.createElement("div"));
  host.style.cssText = "position: fixed; inset: 0; pointer-events: none; z-index: 1";
  const view = (active = true) => (
    <div style={{ position: "relative", width: 800, height: 600, marginTop: 120 }}>
      <AnnotationLayer
        session={session}
        onClose={onClose}
        frame={{ width: 1600, height: 900 }}
        names={names}
        paletteContainer={host}
        {...fields}
        active={active}
      />
    </div>
  );
  const { rerender } = await render(view(fields.active));
  return { session, onClose, activate: (active: boolean) => rerender(view(active)) };
}

/** Between shares of the picture, by one pointer of this kind. */
function drag(way: [number, number][], { pointerType = "mouse", pointerId = 1, end = "pointerup" } = {}) {
  const target = canvas();
  const place = target?.getBoundingClientRect() ?? new DOMRect();
  // There is no real pointer that could be captured.
  if (target) target.setPointerCapture = () => {};
  const tell = (type: string, [x, y]: [number, number]) => {
    const [clientX, clientY] = [place.left + x * place.width, place.top + y * place.height];
    target?.dispatchEvent(
      new PointerEvent(type, { bubbles: true, cancelable: true, pointerType, pointerId, clientX, clientY }),
    );
  };
  const [first = [0, 0], ...rest] = way;
  tell("pointerdown", first);
  for (const point of rest) tell("pointermove", point);
  if (end) tell(end, way.at(-1) ?? first);
}

test("each tool makes its mark on the picture, and the eraser takes back only the user's own", async () => {
  const { session } = await showLayer();
  expect(canvas()?.getBoundingClientRect()).toMatchObject({ width: 800, height: 450 });
  drag([
    [0.1, 0.2],
    [0.2, 0.2],
    [0.5, 0.5],
  ]);
  await page.getByRole("combobox", { name: "Фигура" }).selectOptions("Прямоугольник");
  await page.getByRole("combobox", { name: "Толщина линии" }).selectOptions("10 px");
  drag([
    [0.9, 0.9],
    [0.7, 0.7],
    [0.6, 0.6],
  ]);
  drag(
    [
      [0.1, 0.1],
      [0.3, 0.3],
    ],
    { end: "pointercancel" },
  );
  const [line, box] = session.state.marks;
  expect(line).toMatchObject({ tool: "pen", width: 3, color: "#ffdf38", points: { length: 4 } });
  expect(box).toMatchObject({ tool: "rectangle", width: 10, points: [{ x: 0.9 }, { x: 0.6, y: 0.6 }] });
  expect(session.state.marks).toHaveLength(2);

  session.command({ type: "add", mark: { ...(line as DrawingMark), id: "hers" } }, "olga");
  await button("Ластик").click();
  await expect.poll(() => document.querySelectorAll("[data-own-mark]").length).toBe(2);
  document.querySelector("[data-own-mark] rect")?.dispatchEvent(new PointerEvent("pointerdown", { bubbles: true }));
  document
    .querySelector("g:not([data-own-mark]) polyline")
    ?.dispatchEvent(new PointerEvent("pointerdown", { bubbles: true }));
  expect(session.state.marks.map(({ tool, author }) => `${author}'s ${tool}`)).toEqual(["olga's pen", "me's pen"]);
});

test("words are typed where they belong, and a press elsewhere or Ctrl+Z does not lose them", async () => {
  const { session, onClose } = await showLayer();
  await button("Текст").click();
  drag([[0.2, 0.5]]);
  const field = page.getByRole("textbox", { name: "Текст пометки" });
  await expect.element(field).toHaveFocus();
  await userEvent.keyboard("Тираж{Control>}z{/Control}");
  expect(session.actions).toEqual([]);
  await field.fill("  Тираж ");
  drag([[0.5, 0.5]]);
  expect(session.state.marks).toMatchObject([{ text: "Тираж", points: [{ x: 0.2, y: 0.5 }] }]);
  await userEvent.keyboard("   {Enter}");
  await expect.element(field).not.toBeInTheDocument();
  expect(session.actions).toEqual(["add"]);

  document.activeElement?.dispatchEvent(new KeyboardEvent("keydown", { key: "я", ctrlKey: true, bubbles: true }));
  expect(session.actions).toEqual(["add", "undo"]);
  drag([[0.5, 0.5]]);
  await expect.element(field).toBeVisible();
  await button("Очистить пометки").click();
  await userEvent.keyboard("{Escape}");
  await expect.element(page.getByRole("dialog", { name: "Очистка пометок" })).not.toBeInTheDocument();
  await userEvent.keyboard("{Escape}");
  await expect.element(field).not.toBeInTheDocument();
  expect(onClose).not.toHaveBeenCalled();
  await userEvent.keyboard("{Escape}");
  expect(onClose).toHaveBeenCalledOnce();
});

test("half-written words are published to nobody: Escape and the end of drawing drop them", async () => {
  const { session, onClose, activate } = await showLayer();
  const field = page.getByRole("textbox", { name: "Текст пометки" });
  await button("Текст").click();
  drag([[0.2, 0.5]]);
  await userEvent.keyboard("Тираж{Escape}");
  await expect.element(field).not.toBeInTheDocument();
  expect(onClose).not.toHaveBeenCalled();
  drag([[0.5, 0.5]]);
  await userEvent.keyboard("Срок");
  await activate(false);
  await expect.element(field).not.toBeInTheDocument();
  expect(session.state.marks).toEqual([]);
});

test("without a pointer words are written in the middle, and a dialog keeps its own Escape", async () => {
  const { session, onClose } = await showLayer();
  button("Текст").element().focus();
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByRole("textbox", { name: "Текст пометки" })).toHaveFocus();
  await userEvent.keyboard("Тираж{Enter}");
  expect(session.state.marks).toMatchObject([{ text: "Тираж", points: [{ x: 0.5, y: 0.5 }] }]);

  const dialog = document.body.appendChild(document.createElement("dialog"));
  dialog.showModal();
  await userEvent.keyboard("{Escape}");
  expect([dialog.open, onClose.mock.calls.length]).toEqual([false, 0]);
  dialog.remove();
});

test("two fingers zoom the sheet and draw nothing, also while nobody draws", async () => {
  const { session } = await showLayer(undefined, { sheet: true });
  drag([[0.4, 0.5]], { pointerType: "touch", pointerId: 1, end: "" });
  drag(
    [
      [0.6, 0.5],
      [0.8, 0.5],
    ],
    { pointerType: "touch", pointerId: 2 },
  );
  canvas()?.dispatchEvent(new PointerEvent("pointerup", { bubbles: true, pointerType: "touch", pointerId: 1 }));
  await expect.poll(() => canvas()?.style.scale).toBe("2");
  await button("Весь лист").click();
  expect(canvas()?.style.scale).toBe("1");
  expect(session.actions).toEqual([]);
});

test("clearing everything takes two presses, and a right click puts the pen down", async () => {
  const { session } = await showLayer();
  await button("Очистить пометки").click();
  await button("Все пометки").click();
  expect(session.actions).toEqual([]);
  await button("Удалить все пометки?").click();
  await button("Разрешить участникам рисовать").click();
  expect(session.actions).toEqual(["clear-all", "permission"]);
  canvas()?.dispatchEvent(new MouseEvent("contextmenu", { bubbles: true, cancelable: true }));
  await expect.element(button("Курсор")).toHaveAttribute("aria-pressed", "true");
  drag([
    [0.1, 0.1],
    [0.5, 0.5],
  ]);
  expect(session.state.marks).toEqual([]);
});

test("somebody whose presenter never answers learns it, and what a peer is called breaks nothing", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const { session, activate } = await showLayer(new OwnSession({ ready: false }));
  await expect.element(page.getByText("Ожидаем инструменты ведущего…")).toBeVisible();
  vi.advanceTimersByTime(8000);
  vi.useRealTimers();
  await button("Повторить").click();
  expect(session.sync).toHaveBeenCalledOnce();

  await activate(false);
  const pointer = { author: "__proto__", point: { x: 0.99, y: 0.01 }, at: 0 };
  session.change({
    pointer,
    marks: [
      {
        id: "m",
        author: "constructor",
        tool: "text",
        color: "#000000",
        width: 3,
        points: [pointer.point],
        text: "<b>",
      },
    ],
  });
  await expect.poll(() => canvas()?.querySelector(".drawingCanvasLive text")?.textContent).toBe("Участник");
  expect(canvas()?.querySelector(".drawingCanvasLive text")?.getAttribute("x")).toBe("660");
  expect(canvas()?.querySelector("title")?.textContent).toBe("Участник");
});

test("beside the hint below them, the tools leave the pointer to the drawing", async () => {
  await showLayer();
  const hint = page.getByText(/^Пометки видны всем/).element();
  const { left, top } = hint.getBoundingClientRect();
  expect(hint.parentElement?.contains(document.elementFromPoint(left - 20, top + 5))).toBe(false);
});
