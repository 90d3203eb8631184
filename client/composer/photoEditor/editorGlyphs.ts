// Apart from the common glyphs, which every start loads.
import { glyph } from "../../look/icons/glyph.tsx";

export const CropGlyph = glyph({
  line: "M6.6 2.8v11.4a3.2 3.2 0 0 0 3.2 3.2h11.4M2.8 6.6h3.6M10.2 6.6h4a3.2 3.2 0 0 1 3.2 3.2v4M17.4 17.6v3.6",
});
export const RotateGlyph = glyph({
  line: "M6.8 10h5a3 3 0 0 1 3 3v4.4a3 3 0 0 1-3 3h-5a3 3 0 0 1-3-3V13a3 3 0 0 1 3-3zM11.6 5h2.6a6 6 0 0 1 6 6v1.4M17.8 10.4l2.4 2.4 2.2-2.4",
});
