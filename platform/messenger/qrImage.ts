import { renderSVG } from "uqr";

/** The address of a picture that needs no request. */
export function qrImage(text: string): string {
  return `data:image/svg+xml;base64,${btoa(renderSVG(text))}`;
}
