import { memo } from "react";
import { DRAWING_FONT, type DrawingMark, MARKER, markGeometry, type Size } from "./markRules.ts";
import "./fonts/drawingFont.css";

/** For a vector drawing whose coordinates are the surface's pixels. */
export const DrawingMarkShape = memo(function DrawingMarkShape({ mark, ...size }: { mark: DrawingMark } & Size) {
  const { points, start, stroke, fontSize, box, arrowPath } = markGeometry(mark, size);
  const line = {
    fill: "none",
    stroke: mark.color,
    strokeWidth: stroke,
    strokeLinecap: "round",
    strokeLinejoin: "round",
  } as const;

  switch (mark.tool) {
    case "text":
      return (
        <text {...start} fill={mark.color} fontSize={fontSize} fontFamily={`"${DRAWING_FONT}"`}>
          {mark.text}
        </text>
      );
    case "rectangle":
      return <rect {...box} {...line} />;
    case "ellipse": {
      const [rx, ry] = [box.width / 2, box.height / 2];
      return <ellipse cx={box.x + rx} cy={box.y + ry} rx={rx} ry={ry} {...line} />;
    }
    case "arrow":
      return <path d={arrowPath} {...line} />;
    default: {
      const path = points.map(({ x, y }) => `${x},${y}`).join(" ");
      if (mark.tool === "pen") return <polyline points={path} {...line} />;
      return <polyline points={path} {...line} strokeWidth={stroke * MARKER.widthFactor} opacity={MARKER.opacity} />;
    }
  }
});
