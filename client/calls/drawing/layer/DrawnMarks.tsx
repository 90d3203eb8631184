/*
 * Renders marks as SVG, with the finished ones kept apart from whatever changes during a stroke.
 * `DrawnMarks` is memoized and skips rendering while its props stay the same; `LiveMarks` adds the
 * preview, the unsaved marks, the user's own stroke and the laser. Each moving part reads its own
 * source, so a pointer move needn't redraw the finished marks.
 */
import { memo } from "react";
import { useStore } from "zustand";
import type { StoreApi } from "zustand/vanilla";
import type { DrawingSession } from "../DrawingSession.ts";
import { DrawingMarkShape } from "../DrawingMarkShape.tsx";
import type { DrawingMark, Size } from "../markRules.ts";
import { useSessionValue } from "../useSessionValue.ts";

/** By the author of a mark. */
export type AuthorNames = ReadonlyMap<string, string>;

interface DrawnProps extends Size {
  names: AuthorNames;
}

const SOMEBODY = "Участник";
const UNSAVED_OPACITY = 0.75;
const LASER = { color: "#ff5869", radius: 6, fontSize: 14 };
/**
 * Width kept free for the name beside the laser, whose real length is not measured.
 */
const LASER_NAME_WIDTH = 140;

/** All that everybody has finished. */
export const DrawnMarks = memo(function DrawnMarks({
  marks,
  eraserOf,
  ...drawn
}: DrawnProps & { marks: readonly DrawingMark[]; eraserOf?: string }) {
  // With `eraserOf` undefined no author matches, so no mark can be erased.
  return marks.map((mark) => <NamedMark key={mark.id} mark={mark} erasable={mark.author === eraserOf} {...drawn} />);
});

const NamedMark = memo(function NamedMark({
  mark,
  names,
  erasable,
  opacity,
  ...size
}: DrawnProps & { mark: DrawingMark; erasable?: boolean; opacity?: number }) {
  // The eraser finds its target by `data-own-mark`, so the attribute must hold the mark's id and
  // stay off marks that may not be erased.
  return (
    <g data-own-mark={erasable ? mark.id : undefined} opacity={opacity}>
      <title>{names.get(mark.author) ?? SOMEBODY}</title>
      <DrawingMarkShape mark={mark} {...size} />
    </g>
  );
});

interface LiveMarksProps extends DrawnProps {
  session: DrawingSession;
  pendingMarks: readonly DrawingMark[];
  stroke: StoreApi<{ mark: DrawingMark | null }>;
}

/** What changes while somebody draws or points. */
export function LiveMarks({ session, pendingMarks, stroke, ...drawn }: LiveMarksProps) {
  const preview = useSessionValue(session, ({ state }) => state.preview?.mark);
  return (
    <>
      {preview && <NamedMark mark={preview} {...drawn} />}
      {pendingMarks.map((mark) => (
        <NamedMark key={mark.id} mark={mark} opacity={UNSAVED_OPACITY} {...drawn} />
      ))}
      <OwnStroke stroke={stroke} width={drawn.width} height={drawn.height} />
      <LaserPointer session={session} {...drawn} />
    </>
  );
}

function OwnStroke({ stroke, ...size }: Pick<LiveMarksProps, "stroke"> & Size) {
  // Subscribes here and not in the parent, so a growing stroke renders this component alone.
  const { mark } = useStore(stroke);
  return mark && <DrawingMarkShape mark={mark} {...size} />;
}

function LaserPointer({ session, names, width, height }: DrawnProps & { session: DrawingSession }) {
  const pointer = useSessionValue(session, ({ state }) => state.pointer);
  if (!pointer) return null;
  // The pointer comes as shares of the drawing and is scaled to the view box.
  const [x, y] = [pointer.point.x * width, pointer.point.y * height];
  // Keeps the name inside the drawing. At a width of 800, a pointer at x 780 would put it at 792,
  // but it stops at 800 - 140 = 660; at y 5 it is held at 18.
  const beside = { x: Math.max(0, Math.min(x + 12, width - LASER_NAME_WIDTH)), y: Math.max(18, y - 10) };
  return (
    <g fill={LASER.color} fontSize={LASER.fontSize}>
      <circle cx={x} cy={y} r={LASER.radius} />
      <text {...beside}>{names.get(pointer.author) ?? SOMEBODY}</text>
    </g>
  );
}
