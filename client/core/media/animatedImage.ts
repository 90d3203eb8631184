const WEBP_ANIMATION_FLAG = 2;

/** A canvas keeps only the first frame, so such a picture is sent as it is. */
export function isAnimatedImage(bytes: ArrayBuffer, type: string): boolean {
  if (type === "image/webp") return isAnimatedWebp(new DataView(bytes));
  return type === "image/png" ? isAnimatedPng(new DataView(bytes)) : type === "image/gif";
}

function isAnimatedWebp(view: DataView): boolean {
  for (let at = 12; at + 8 <= view.byteLength;) {
    const name = chunkName(view, at);
    if (name === "ANIM" || name === "ANMF") return true;
    if (name === "VP8X" && at + 8 < view.byteLength && view.getUint8(at + 8) & WEBP_ANIMATION_FLAG) return true;
    const size = view.getUint32(at + 4, true);
    at += 8 + size + (size % 2);
  }
  return false;
}

function isAnimatedPng(view: DataView): boolean {
  for (let at = 8; at + 12 <= view.byteLength; at += view.getUint32(at) + 12) {
    if (chunkName(view, at + 4) === "acTL") return true;
  }
  return false;
}

function chunkName(view: DataView, at: number): string {
  return String.fromCharCode(...new Uint8Array(view.buffer, at, 4));
}
