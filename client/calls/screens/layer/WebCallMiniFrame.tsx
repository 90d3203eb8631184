import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import type { KeyboardEvent, MouseEvent, PointerEvent, ReactNode } from "react";
import { classNames } from "../../../look/classNames.ts";
import { Button } from "../../../look/controls/Button.tsx";
import { IconButton } from "../../../look/controls/IconButton.tsx";
import { ArrowUpRightGlyph, CloseGlyph, GripGlyph } from "../../../look/icons/glyphs.ts";
import type { Point } from "../../../look/overlays/placement.ts";
import { ARROW_DIRECTIONS } from "../../../look/overlays/useDraggablePosition.ts";
import type { CallSurfacePresentation } from "../../state/callView.ts";
import {
  clampMiniCallPosition,
  defaultMiniCallPosition,
  readMiniCallPosition,
  writeMiniCallPosition,
} from "./miniCallPosition.ts";
import "../CallLayer.css";
import "./WebCallMiniFrame.css";

interface WebCallMiniFrameProps {
  presentation: CallSurfacePresentation;
  title: string;
  subtitle: ReactNode;
  onReturn(): void;
  onHide(): void;
  children: ReactNode;
}

const SURFACE_CLASSES = {
  full: "activeRoomSurfaceFull",
  mini: "activeRoomSurfaceMini",
  hidden: "activeRoomSurfaceHidden",
};

/** One element for all three presentations: the panel in it, and so the call's media, is never mounted anew. */
export function WebCallMiniFrame({ presentation, title, subtitle, onReturn, onHide, children }: WebCallMiniFrameProps) {
  const frame = useRef<HTMLElement>(null);
  const [position, setPosition] = useState<Point>({ x: 0, y: 0 });
  /** `grab` is the pointer's place within the frame. */
  const [drag, setDrag] = useState<{ pointerId: number; grab: Point } | null>(null);
  const isMini = presentation === "mini";

  function moveTo(wanted: Point): Point {
    const size = { width: frame.current?.offsetWidth ?? 0, height: frame.current?.offsetHeight ?? 0 };
    const place = clampMiniCallPosition(wanted, viewport(), size);
    setPosition(place);
    return place;
  }

  /** Where the user has put it, or else in the corner of the window as it is now. */
  const takePlace = useEffectEvent(() => {
    moveTo(readMiniCallPosition() ?? defaultMiniCallPosition(viewport()));
  });
  useLayoutEffect(() => {
    if (!isMini) return;
    // The frame's size follows the window alone.
    const onResize = () => takePlace();
    onResize();
    window.addEventListener("resize", onResize);
    return () => {
      window.removeEventListener("resize", onResize);
      setDrag(null);
    };
  }, [isMini]);

  // What had the focus is covered now. The surface takes it rather than a button, which a typed space would press.
  useEffect(() => {
    const surface = frame.current;
    const holder = document.activeElement;
    const isLost = holder === document.body || holder?.closest("[inert]");
    if (presentation !== "full") return;
    // A menu of the page would lie on the call's buttons.
    for (const menu of document.querySelectorAll<HTMLElement>("body > .popover")) menu.hidePopover();
    if (isLost) surface?.focus({ preventScroll: true });
    dropCoveredCaret();
  }, [presentation]);

  function startDrag(event: PointerEvent<HTMLElement>) {
    if (event.button !== 0 || (event.target as Element).closest("button:not(.miniFrameGrip)")) return;
    event.currentTarget.setPointerCapture(event.pointerId);
    setDrag({ pointerId: event.pointerId, grab: { x: event.clientX - position.x, y: event.clientY - position.y } });
  }

  function followDrag({ pointerId, clientX, clientY }: PointerEvent) {
    if (pointerId === drag?.pointerId) moveTo({ x: clientX - drag.grab.x, y: clientY - drag.grab.y });
  }

  function endDrag({ pointerId }: PointerEvent) {
    if (pointerId !== drag?.pointerId) return;
    setDrag(null);
    writeMiniCallPosition(position);
  }

  function moveByKey(event: KeyboardEvent) {
    const direction = ARROW_DIRECTIONS[event.key];
    if (!direction) return;
    event.preventDefault();
    const step = event.shiftKey ? 40 : 10;
    writeMiniCallPosition(moveTo({ x: position.x + direction.x * step, y: position.y + direction.y * step }));
  }

  return (
    <section
      ref={frame}
      className={classNames("activeRoomSurface", SURFACE_CLASSES[presentation], drag && "webCallMiniFrameDragging")}
      style={isMini ? { left: position.x, top: position.y } : undefined}
      aria-label={`Звонок: ${title}`}
      aria-hidden={presentation === "hidden" || undefined}
      tabIndex={-1}
      onMouseDown={keepWriting}
    >
      {isMini && (
        <header
          className="miniFrameHeader"
          onPointerDown={startDrag}
          onPointerMove={followDrag}
          onPointerUp={endDrag}
          onPointerCancel={endDrag}
        >
          <button
            type="button"
            className="miniFrameGrip"
            aria-label="Переместить мини-окно"
            title="Переместить мини-окно · клавиши со стрелками"
            onKeyDown={moveByKey}
          >
            <GripGlyph size={16} />
          </button>
          <p>
            <strong>{title}</strong>
            <span>{subtitle}</span>
          </p>
          <Button
            size="small"
            variant="quiet"
            icon={ArrowUpRightGlyph}
            aria-label="Вернуться к звонку"
            title="Вернуться к звонку"
            onClick={onReturn}
          >
            К звонку
          </Button>
          <IconButton size="small" icon={CloseGlyph} label="Скрыть мини-окно" onClick={onHide} />
        </header>
      )}
      {children}
    </section>
  );
}

/** Whoever mutes in the middle of a sentence writes on. */
function keepWriting(event: MouseEvent<HTMLElement>): void {
  const isWriting = document.activeElement?.matches("input, textarea, [contenteditable]");
  if (isWriting && (event.target as Element).closest("button")) event.preventDefault();
}

/** For a caret in an inert part the browser seeks a place anew whenever the clock turns. The composer remembers its own. */
function dropCoveredCaret(): void {
  const selection = getSelection();
  if (selection?.anchorNode?.parentElement?.closest("[inert]")) selection.removeAllRanges();
}

function viewport() {
  return { width: window.innerWidth, height: window.innerHeight };
}
