// Apart from the common glyphs, which every start loads.
import { glyph } from "../../look/icons/glyph.tsx";

export const CropGlyph = glyph({
  line: "M6.6 2.8v11.4a3.2 3.2 0 0 0 3.2 3.2h11.4M2.8 6.6h3.6M10.2 6.6h4a3.2 3.2 0 0 1 3.2 3.2v4M17.4 17.6v3.6",
});
export const LetterGlyph = glyph({ line: "M5 7.2V5h14v2.2M12 5v14.4M9.2 19.4h5.6" });
export const RedoGlyph = glyph({ line: "M15.4 4.6L19.8 9l-4.4 4.4M19.4 9H9.6a5.2 5.2 0 0 0 0 10.4H14" });
export const RotateGlyph = glyph({
  line: "M6.8 10h5a3 3 0 0 1 3 3v4.4a3 3 0 0 1-3 3h-5a3 3 0 0 1-3-3V13a3 3 0 0 1 3-3zM11.6 5h2.6a6 6 0 0 1 6 6v1.4M17.8 10.4l2.4 2.4 2.2-2.4",
});
export const UndoGlyph = glyph({ line: "M8.6 4.6L4.2 9l4.4 4.4M4.6 9h9.8a5.2 5.2 0 0 1 0 10.4H10" });
