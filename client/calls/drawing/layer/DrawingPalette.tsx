/*
 * Shows the floating toolbar of the drawing and turns its buttons into changes of the held tool or
 * into session commands. The held tool belongs to the parent, so a choice goes up through `onHold`
 * and comes back in `held`. The bar is rendered through a portal into the given container, placed
 * once by the drawing's position, and moved by its grip from then on. Those who may not draw see a
 * hint in place of the tools, which tells waiting, silence and missing permission apart.
 */
import { type ReactNode, type RefObject, useEffect, useLayoutEffect, useState } from "react";
import { createPortal } from "react-dom";
import { Button, TextButton } from "../../../look/controls/Button.tsx";
import { PillSelect } from "../../../look/controls/PillSelect.tsx";
import {
  CursorGlyph,
  EraserGlyph,
  GripGlyph,
  LaserGlyph,
  LetterGlyph,
  MarkerGlyph,
  PencilGlyph,
  PeopleGlyph,
  RedoGlyph,
  ShapesGlyph,
  UndoGlyph,
} from "../../../look/icons/glyphs.ts";
import type { Glyph } from "../../../look/icons/glyph.tsx";
import { useDraggablePosition } from "../../../look/overlays/useDraggablePosition.ts";
import { DRAWING_AREA } from "../drawingArea.ts";
import type { DrawingSession } from "../DrawingSession.ts";
import { useSessionValue } from "../useSessionValue.ts";
import { ClearButton } from "./ClearButton.tsx";
import { DrawTool } from "./DrawTool.tsx";
import type { HeldTool, PaletteTool } from "./strokeRules.ts";
import "./DrawingPalette.css";

interface DrawingPaletteProps {
  session: DrawingSession;
  active: boolean;
  canDraw: boolean;
  sheet: boolean;
  held: HeldTool;
  onHold: (change: Partial<HeldTool>) => void;
  /** For those who have no pointer to show the place with. */
  onWrite: () => void;
  /** Given while the drawing is zoomed. */
  onShowAll?: () => void;
  onClose: () => void;
  /** The drawing, at whose top the palette first stands. */
  layer: RefObject<HTMLElement | null>;
  container: HTMLElement;
}

/**
 * Stand before the list of shapes in the bar; `LATER_TOOLS` follow it.
 */
const TOOLS: [PaletteTool, string, Glyph][] = [
  ["cursor", "Курсор", CursorGlyph],
  ["pen", "Перо", PencilGlyph],
  ["marker", "Маркер", MarkerGlyph],
];
const LATER_TOOLS: [PaletteTool, string, Glyph][] = [
  ["text", "Текст", LetterGlyph],
  ["eraser", "Ластик", EraserGlyph],
  ["laser", "Лазер", LaserGlyph],
];
/**
 * The order counts: the select finds a shape by its option's index less one, as option 0 is the
 * placeholder. The third shape, at index 3, is `SHAPES[2]`, the ellipse.
 */
const SHAPES: [PaletteTool, string][] = [
  ["arrow", "Стрелка"],
  ["rectangle", "Прямоугольник"],
  ["ellipse", "Овал"],
];
const WIDTHS = [2, 3, 6, 10];

const UNAVAILABLE_MS = 8000;
/**
 * The least distance from the container's top at which the palette is first placed.
 */
const BELOW_PANEL_TOP_PX = 56;
const LAYER_GAP_PX = 10;
/**
 * A palette taller than this share of the drawing's height is placed above it, not on it.
 */
const LARGEST_COVERED_SHARE = 0.25;

/** Floats over the call, where the user puts it. It stays there while drawing is off. */
export function DrawingPalette(props: DrawingPaletteProps) {
  const { session, active, canDraw, sheet, onShowAll, onClose, layer, container } = props;
  const { ref, moveTo, grip, style } = useDraggablePosition({ x: 0.5, y: 0 });
  // Set after the first placement, so that later renders don't pull the palette back from where
  // the user dragged it.
  const [isPlaced, setPlaced] = useState(false);
  const error = useSessionValue(session, ({ state }) => state.error);

  // A layout effect measures and moves before the browser paints, so the palette is not seen
  // jumping from its default place.
  useLayoutEffect(() => {
    // While inactive the palette is not rendered and has no size to measure; the effect runs again
    // once `active` turns true.
    if (!active || isPlaced || !ref.current || !layer.current) return;
    const bounds = container.getBoundingClientRect();
    const drawing = layer.current.getBoundingClientRect();
    const { offsetWidth, offsetHeight } = ref.current;
    // Centres the palette on the drawing, in the container's coordinates. With a drawing 800 wide
    // that starts at 100 and a palette 400 wide, this gives 100 + 200 = 300.
    const left = drawing.left - bounds.left + (drawing.width - offsetWidth) / 2;
    // Over a small picture there would be little left to draw on.
    const isAbove = offsetHeight > drawing.height * LARGEST_COVERED_SHARE;
    // For a drawing 200 high the limit is 50, so a palette of 60 goes above, at -70 from the
    // drawing's top; one of 40 goes inside, at 10.
    const within = isAbove ? -offsetHeight - LAYER_GAP_PX : LAYER_GAP_PX;
    const top = Math.max(BELOW_PANEL_TOP_PX, drawing.top - bounds.top + within);
    // Positions are shares of the free room: 300 in a container of 1000 with a palette of 400 is
    // 300 / 600 = 0.5. The lower bound of 1 prevents division by zero when the palette fills the
    // container.
    moveTo(left / Math.max(bounds.width - offsetWidth, 1), top / Math.max(bounds.height - offsetHeight, 1));
    setPlaced(true);
  }, [active, isPlaced, ref, layer, container, moveTo]);

  // Stands after the hooks, which must run at each render. The component stays mounted, and so
  // keeps `isPlaced` while it shows nothing.
  if (!active) return null;
  return createPortal(
    <div
      ref={ref}
      className="drawPalette"
      style={style}
      onDoubleClick={(event) => event.stopPropagation()}
      {...DRAWING_AREA}
    >
      <div className="drawTools" role="toolbar" aria-label={sheet ? "Рисование на листе" : "Рисование на общем экране"}>
        <button
          type="button"
          className="drawGrip"
          aria-label="Переместить инструменты рисования"
          title="Переместить · клавиши со стрелками"
          {...grip}
        >
          <GripGlyph size="small" />
        </button>
        {canDraw ? <Tools {...props} /> : <MissingTools session={session} />}
        {onShowAll && (
          <Button size="small" onClick={onShowAll}>
            Весь лист
          </Button>
        )}
        <Button variant="primary" size="small" onClick={onClose}>
          Готово
        </Button>
      </div>
      <p role="status">{error || "Пометки видны всем · Esc — закончить"}</p>
    </div>,
    container,
  );
}

/**
 * Rendered only while the user may draw. Owners get two more powers: clearing everybody's marks
 * and letting others draw.
 */
function Tools({ session, held, onHold, onWrite }: DrawingPaletteProps) {
  const owner = useSessionValue(session, (current) => current.owner);
  const allowOthers = useSessionValue(session, ({ state }) => state.allowOthers);
  const toolButton = ([tool, label, icon]: (typeof TOOLS)[number]) => (
    <DrawTool
      key={tool}
      icon={icon}
      label={label}
      aria-pressed={held.tool === tool}
      onClick={({ detail: presses }) => {
        // Passes only what changed; the parent merges it, so colour and width survive a change of
        // tool.
        onHold({ tool });
        // A click made with the keyboard has a `detail` of 0, one made with a mouse counts from 1.
        // So Enter on the text tool opens the form in the middle, while a mouse click only picks
        // the tool and the next press on the drawing shows the place.
        if (tool === "text" && presses === 0) onWrite();
      }}
    />
  );
  // Undefined for a tool that is no shape: the select then falls back to its placeholder, and
  // `data-chosen` is left out.
  const shape = SHAPES.find(([tool]) => tool === held.tool)?.[0];
  return (
    <>
      {TOOLS.map(toolButton)}
      <label className="drawTool" data-chosen={shape}>
        <ShapesGlyph />
        <span>Фигуры</span>
        <select
          aria-label="Фигура"
          value={shape ?? ""}
          onChange={({ target }) => onHold({ tool: SHAPES[target.selectedIndex - 1]?.[0] })}
        >
          <option value="" disabled>
            Выбрать
          </option>
          {SHAPES.map(([tool, label]) => (
            <option key={tool} value={tool}>
              {label}
            </option>
          ))}
        </select>
      </label>
      {LATER_TOOLS.map(toolButton)}
      <i className="drawGap" />
      <input
        type="color"
        className="drawColor"
        title="Цвет"
        aria-label="Цвет пометок"
        value={held.color}
        onChange={({ target }) => onHold({ color: target.value })}
      />
      <PillSelect
        hideLabel
        label="Толщина линии"
        value={held.width}
        onChange={({ target }) => onHold({ width: Number(target.value) })}
      >
        {WIDTHS.map((width) => (
          <option key={width} value={width}>
            {width} px
          </option>
        ))}
      </PillSelect>
      <i className="drawGap" />
      <DrawTool
        icon={UndoGlyph}
        label="Отменить"
        aria-label="Отменить пометку"
        title="Отменить · Ctrl/⌘ Z"
        onClick={() => session.command({ type: "undo" })}
      />
      <DrawTool
        icon={RedoGlyph}
        label="Повторить"
        aria-label="Повторить пометку"
        onClick={() => session.command({ type: "redo" })}
      />
      <ClearButton session={session} owner={owner} />
      {owner && (
        <DrawTool
          icon={PeopleGlyph}
          label="Участникам"
          aria-label="Разрешить участникам рисовать"
          title="Разрешить участникам рисовать"
          aria-pressed={allowOthers}
          onClick={() => session.command({ type: "permission", enabled: !allowOthers })}
        />
      )}
    </>
  );
}

/** Says why there is nothing to draw with. */
function MissingTools({ session }: { session: DrawingSession }) {
  // Once `ready` is true, a missing right to draw means that permission is lacking, not that an
  // answer is awaited.
  const ready = useSessionValue(session, ({ state }) => state.ready);
  // True after the wait has lasted `UNAVAILABLE_MS`; it brings up the retry button.
  const [silent, setSilent] = useState(false);
  // Starts the wait anew for another session or when `ready` is lost again.
  useEffect(() => {
    if (ready) return;
    const timer = setTimeout(() => setSilent(true), UNAVAILABLE_MS);
    return () => {
      clearTimeout(timer);
      // Without this, a new wait would open with the failure hint at once.
      setSilent(false);
    };
  }, [session, ready]);

  // `ready` is tested first, so a late answer replaces the failure hint even before the cleanup
  // has reset `silent`.
  let hint: ReactNode = "Ожидаем инструменты ведущего…";
  if (ready) hint = "Рисование для участников пока не разрешено";
  else if (silent) hint = "Инструменты ведущего недоступны. Проверьте подключение и версию приложения.";
  return (
    <p className="drawHint">
      {hint}
      {silent && !ready && <TextButton onClick={() => session.sync()}>Повторить</TextButton>}
    </p>
  );
}
