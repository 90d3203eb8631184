import fontFaces from "./fonts.css?inline";

const STYLE_ID = "velmo-typography-fonts";

/** For a document that the client writes by itself. The type scale comes with the tokens. */
export function installTypographyFonts(target: Document): void {
  if (target.getElementById(STYLE_ID)) return;
  target.head.append(Object.assign(target.createElement("style"), { id: STYLE_ID, textContent: fontFaces }));
}
