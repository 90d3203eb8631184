/*
 * Paints the marks of a whiteboard onto a white canvas and returns it as PNG bytes. Marks are
 * drawn in the order of the list, so later ones cover earlier ones. Sizes and shapes come from the
 * same geometry rules that the client has, which keeps the picture in step with the screen.
 */
import { join } from "node:path";
import { createCanvas, GlobalFonts, Path2D } from "@napi-rs/canvas";
import {
  DRAWING_FONT,
  type DrawingMark,
  MARKER,
  markGeometry,
  SHEET_SIZE,
} from "../../../../client/calls/drawing/markRules.ts";

const FONT_FILE = join(import.meta.dirname, "../../../../client/calls/drawing/fonts/VelmoDrawing.woff2");

/** The sheet as everybody saw it, as a PNG. */
export function paintSheet(marks: readonly DrawingMark[]): Buffer {
  // Fonts are registered for the whole process, so this happens once.
  if (!GlobalFonts.has(DRAWING_FONT)) GlobalFonts.registerFromPath(FONT_FILE, DRAWING_FONT);
  const canvas = createCanvas(SHEET_SIZE.width, SHEET_SIZE.height);
  const context = canvas.getContext("2d");
  context.fillStyle = "#fff";
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.lineCap = context.lineJoin = "round";

  for (const mark of marks) {
    const { start, stroke, fontSize } = markGeometry(mark);
    context.fillStyle = context.strokeStyle = mark.color;
    context.lineWidth = mark.tool === "marker" ? stroke * MARKER.widthFactor : stroke;
    // The context keeps its state between marks, so the opacity is set for each; otherwise
    // everything after a marker would be translucent too.
    context.globalAlpha = mark.tool === "marker" ? MARKER.opacity : 1;
    if (mark.tool === "text") {
      context.font = `${fontSize}px "${DRAWING_FONT}"`;
      context.fillText(mark.text ?? "", start.x, start.y);
    } else context.stroke(outlineOf(mark));
  }
  return canvas.toBuffer("image/png");
}

function outlineOf(mark: DrawingMark): Path2D {
  const { points, end, box, arrowPath } = markGeometry(mark);
  if (mark.tool === "arrow") return new Path2D(arrowPath);
  const path = new Path2D();
  if (mark.tool === "rectangle") path.rect(box.x, box.y, box.width, box.height);
  else if (mark.tool === "ellipse") {
    const [rx, ry] = [box.width / 2, box.height / 2];
    // A box is given by its corner, an ellipse by its centre: x 100 and width 40 give radius 20
    // and centre 120.
    path.ellipse(box.x + rx, box.y + ry, rx, ry, 0, 0, 2 * Math.PI);
  } else {
    // On an empty path the first lineTo only sets the starting point.
    for (const { x, y } of points) path.lineTo(x, y);
    // A dot is a line without length, which would not be drawn.
    path.lineTo(end.x + 0.01, end.y);
  }
  return path;
}
