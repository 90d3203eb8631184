/*
 * Lays the drawing surface over a shared picture, or over a sheet of its own, and joins the parts
 * of drawing. The session holds the shared marks and takes every change as a command, while the
 * held tool, the zoom and the place of an open text form live here on the client. Presses go
 * through `useDrawingInput`, which either completes a mark or reports where to write; the text
 * form then comes back through `write`. Finished marks and live ones sit in two separate SVGs with
 * the same view box.
 */
import { useEffect, useEffectEvent, useRef, useState } from "react";
import { classNames } from "../../../look/classNames.ts";
import { useElementSize } from "../../../frame/layout/useElementSize.ts";
import { newClientRequestId } from "../../../core/requests/clientRequestId.ts";
import { DRAWING_AREA } from "../drawingArea.ts";
import type { DrawingSession } from "../DrawingSession.ts";
import { type DrawingMark, type DrawingPoint, fitFrameToBox, type Size } from "../markRules.ts";
import { useSessionValue } from "../useSessionValue.ts";
import { DrawingPalette } from "./DrawingPalette.tsx";
import { type AuthorNames, DrawnMarks, LiveMarks } from "./DrawnMarks.tsx";
import { MarkTextForm } from "./MarkTextForm.tsx";
import type { HeldTool } from "./strokeRules.ts";
import { useDrawingInput } from "./useDrawingInput.ts";
import "./AnnotationLayer.css";

interface AnnotationLayerProps {
  session: DrawingSession;
  /** The user draws. Everybody sees the marks at any time. */
  active: boolean;
  onClose: () => void;
  /** Of the picture below. It fills the layer while it is unknown. */
  frame: Size;
  names: AuthorNames;
  /**
   * The palette is rendered into this element, and there is no palette while it is null.
   */
  paletteContainer: HTMLElement | null;
  /** A white page of its own, not marks over a picture. */
  sheet?: boolean;
  /** On their way to the server. */
  pendingMarks?: readonly DrawingMark[];
}

const FIRST_COLORS = { screen: "#ffdf38", sheet: "#17212b" };
/**
 * Points are shares of the drawing, from 0 to 1, so this is the centre at any size.
 */
const MIDDLE: DrawingPoint = { x: 0.5, y: 0.5 };
/**
 * One shared array, so that the default is not a new one at each render.
 */
const NO_MARKS: readonly DrawingMark[] = [];
const TEXT_FIELDS = "input, textarea, select, [role=textbox], [contenteditable]:not([contenteditable=false])";

export function AnnotationLayer(props: AnnotationLayerProps) {
  const { session, active, onClose, frame, names, paletteContainer, sheet = false, pendingMarks = NO_MARKS } = props;
  const layer = useRef<HTMLDivElement>(null);
  const textForm = useRef<HTMLFormElement>(null);
  const [box, measure] = useElementSize();
  const { left, top, ...size } = fitFrameToBox(box, frame);
  const marks = useSessionValue(session, ({ state }) => state.marks);
  // Needs both the session's permission and drawing switched on here.
  const canDraw = useSessionValue(session, (current) => current.canDraw) && active;
  // `sheet` chooses the colour at the first render only; a later change of it leaves the held
  // colour alone.
  const [held, setHeld] = useState<HeldTool>({
    tool: "pen",
    color: sheet ? FIRST_COLORS.sheet : FIRST_COLORS.screen,
    width: 3,
  });
  const [textPoint, setTextPoint] = useState<DrawingPoint | null>(null);
  // Set during render, so React starts over before an orphaned form is shown. The test for
  // `textPoint` ends the loop.
  if (textPoint && !canDraw) setTextPoint(null);
  const { stroke, viewport, showAll, handlers } = useDrawingInput({
    session,
    held,
    canDraw,
    size,
    onWriteAt: writeAt,
  });

  useEffect(() => measure(layer.current), [measure]);

  // An effect event sees the latest `textPoint` and `onClose`, though the listener below is
  // attached only when `active` changes.
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    const target = event.target instanceof Element ? event.target : null;
    // An open popover or dialog keeps its own Escape, and so does an input method that is still
    // composing.
    if (event.key === "Escape" && !event.isComposing && !target?.closest(".popover, dialog")) {
      // The first Escape closes the text form, the next one ends drawing.
      if (textPoint) setTextPoint(null);
      else onClose();
      // Also in a Russian layout, where the key types another letter.
    } else if (/^[zя]$/i.test(event.key) && (event.ctrlKey || event.metaKey) && !event.altKey) {
      // Leaves before `preventDefault`, so a text field keeps its own undo.
      if (target?.closest(TEXT_FIELDS)) return;
      session.command({ type: event.shiftKey ? "redo" : "undo" });
    } else return;
    // Reached only by keys that were handled here; all others go on untouched.
    event.preventDefault();
    event.stopPropagation();
  });
  useEffect(() => {
    if (!active) return;
    const listen = (event: KeyboardEvent) => onKey(event);
    // Capturing on the document gets the key before the elements inside it do.
    document.addEventListener("keydown", listen, { capture: true });
    return () => document.removeEventListener("keydown", listen, { capture: true });
  }, [active]);

  // Opens the text form at a point, or closes it without saving when the point is null.
  function writeAt(point: DrawingPoint | null) {
    // Words that were typed are not lost to a press elsewhere.
    if (point) textForm.current?.requestSubmit();
    // Must follow the submit: that runs `write` at once, which sets null, and the last update
    // wins.
    setTextPoint(point);
  }

  // Gets the trimmed text from the form. Empty text just closes it.
  function write(text: string) {
    setTextPoint(null);
    // `textPoint` is still the value of this render, in spite of the null set above.
    if (!text || !textPoint) return;
    const { color, width } = held;
    const mark = { id: newClientRequestId(), author: session.self, tool: "text", color, width, text } as const;
    // The points are added outside `as const`, which would make their array readonly.
    session.command({ type: "add", mark: { ...mark, points: [textPoint] } });
  }

  // A view box with a zero side turns off rendering, hence 1 until the size is known.
  const viewBox = `0 0 ${size.width || 1} ${size.height || 1}`;
  // Spread into plain numbers, since `size` is a new object at each render and would defeat the
  // `memo` of the finished marks.
  const drawn = { names, ...size };
  return (
    <div
      ref={layer}
      className="annotationLayer"
      onDoubleClick={(event) => active && event.stopPropagation()}
      {...(active && DRAWING_AREA)}
    >
      <div className="drawingFrame" style={{ left, top, ...size }}>
        <div
          className={classNames(
            "drawingCanvas",
            sheet && "drawingCanvas-sheet",
            canDraw && held.tool !== "cursor" && "drawingCanvas-held",
          )}
          role="img"
          aria-label={sheet ? "Общий лист для рисования" : "Пометки на общем экране"}
          style={{
            translate: `${viewport.x}px ${viewport.y}px`,
            scale: viewport.scale,
            pointerEvents: active || sheet ? "auto" : "none",
          }}
          onContextMenu={(event) => {
            // Without the right to draw, the browser's own menu is left alone. Otherwise a right
            // click puts the tool down.
            if (!canDraw) return;
            event.preventDefault();
            setHeld({ ...held, tool: "cursor" });
          }}
          {...handlers}
        >
          <svg viewBox={viewBox}>
            <DrawnMarks
              marks={marks}
              eraserOf={canDraw && held.tool === "eraser" ? session.self : undefined}
              {...drawn}
            />
          </svg>
          <svg viewBox={viewBox} className="drawingCanvasLive">
            <LiveMarks session={session} pendingMarks={pendingMarks} stroke={stroke} {...drawn} />
          </svg>
        </div>
        {textPoint && (
          <MarkTextForm key={`${textPoint.x}:${textPoint.y}`} ref={textForm} point={textPoint} onWrite={write} />
        )}
      </div>
      {paletteContainer && (
        <DrawingPalette
          session={session}
          active={active}
          canDraw={canDraw}
          sheet={sheet}
          held={held}
          onHold={(change) => setHeld({ ...held, ...change })}
          onWrite={() => writeAt(MIDDLE)}
          onShowAll={viewport.scale === 1 ? undefined : showAll}
          onClose={onClose}
          layer={layer}
          container={paletteContainer}
        />
      )}
    </div>
  );
}
