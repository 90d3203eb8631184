// For surfaces that are drawn on. Apart from the common glyphs, which every start loads.
import { glyph } from "./glyph.tsx";

export const CursorGlyph = glyph({ line: "M6 4.4l12.8 6.6-5.5 1.9-2.6 5.7z" });
export const EraserGlyph = glyph({
  line: "M9 19.4l-4.4-4.4a2.4 2.4 0 0 1 0-3.4l7-7a2.4 2.4 0 0 1 3.4 0l4.4 4.4a2.4 2.4 0 0 1 0 3.4l-7 7zM8.2 8.2l7.6 7.6M12 19.4h8",
});
export const LaserGlyph = glyph({
  line: "M12 3.4V6M12 18v2.6M3.4 12H6M18 12h2.6M5.9 5.9l1.8 1.8M16.3 16.3l1.8 1.8M18.1 5.9l-1.8 1.8M7.7 16.3l-1.8 1.8",
  solid: "M8.6 12a3.4 3.4 0 1 0 6.8 0a3.4 3.4 0 1 0 -6.8 0z",
});
export const LetterGlyph = glyph({ line: "M5 7.2V5h14v2.2M12 5v14.4M9.2 19.4h5.6" });
export const MarkerGlyph = glyph({
  line: "M9.2 15.8l-2-2L15 4.9a2 2 0 0 1 2.9-.1l1.3 1.3a2 2 0 0 1-.1 2.9l-8.9 7.8zM7.2 13.8L5 18l.9.9 4.3-2.1M13 20.4h7",
});
export const RedoGlyph = glyph({ line: "M15.4 4.6L19.8 9l-4.4 4.4M19.4 9H9.6a5.2 5.2 0 0 0 0 10.4H14" });
export const ShapesGlyph = glyph({
  line: "M6.4 9.6h5a3 3 0 0 1 3 3v5a3 3 0 0 1-3 3h-5a3 3 0 0 1-3-3v-5a3 3 0 0 1 3-3zM9.6 6.4a5.8 5.8 0 1 1 8 8",
});
export const UndoGlyph = glyph({ line: "M8.6 4.6L4.2 9l4.4 4.4M4.6 9h9.8a5.2 5.2 0 0 1 0 10.4H10" });
