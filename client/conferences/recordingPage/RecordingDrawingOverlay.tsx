import type { DrawingSessionState } from "../../calls/drawing/DrawingSession.ts";
import { DrawingMarkShape } from "../../calls/drawing/DrawingMarkShape.tsx";
import { type DrawingMark, SHEET_SIZE, type Size } from "../../calls/drawing/markRules.ts";

interface RecordedDrawingProps extends Partial<Pick<DrawingSessionState, "preview" | "pointer">> {
  label: string;
  marks: readonly DrawingMark[];
  /** Of the picture below. Without one, this is the paper. */
  frame?: Size;
}

const POINTER = { radius: 8, outline: 2, nominalWidth: 1200 };

/** Fits its box as the picture below it does. */
export function RecordingDrawingOverlay({ label, marks, preview, pointer, frame }: RecordedDrawingProps) {
  const { width, height } = frame ?? SHEET_SIZE;
  const unit = width / POINTER.nominalWidth;
  const unfinished = preview && !marks.some(({ id }) => id === preview.mark.id) ? [preview.mark] : [];
  return (
    <svg className="recordingDrawingOverlay" viewBox={`0 0 ${width} ${height}`} role="img" aria-label={label}>
      {!frame && <rect width={width} height={height} fill="#fff" />}
      {[...marks, ...unfinished].map((mark) => (
        <DrawingMarkShape key={mark.id} mark={mark} width={width} height={height} />
      ))}
      {pointer && (
        <circle
          cx={pointer.point.x * width}
          cy={pointer.point.y * height}
          r={POINTER.radius * unit}
          fill="#ff4b4b"
          stroke="#fff"
          strokeWidth={POINTER.outline * unit}
        />
      )}
    </svg>
  );
}
