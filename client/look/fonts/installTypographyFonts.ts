import fontFaces from "./fonts.css?inline";

const STYLE_ID = "velmo-typography-fonts";

/** For a document that the client writes by itself: it has no address from which a copied rule could find the files. */
export function installTypographyFonts(target: Document): void {
  if (target.getElementById(STYLE_ID)) return;
  target.head.append(Object.assign(target.createElement("style"), { id: STYLE_ID, textContent: fontFaces }));
}
