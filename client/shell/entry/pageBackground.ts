const HEX = String.raw`#[0-9a-f]{3,8}`;
const ALPHA = String.raw`(?:,\s*(?:0|1|0?\.\d+)\s*)?`;
const CHANNEL = String.raw`\s*\d{1,3}\s*`;
const PERCENT = String.raw`\s*\d{1,3}%\s*`;
const RGB = String.raw`rgba?\(${CHANNEL},${CHANNEL},${CHANNEL}${ALPHA}\)`;
const HSL = String.raw`hsla?\(\s*\d{1,3}(?:deg)?\s*,${PERCENT},${PERCENT}${ALPHA}\)`;

export function isSafeCssColor(text: string): boolean {
  return new RegExp(`^(?:${HEX}|${RGB}|${HSL}|[a-z]+)$`, "i").test(text.trim());
}

/** "?background=#ffcc00" reaches the page as an empty parameter followed by a hash. */
export function readPageBackgroundParam({ search, hash }: { search: string; hash: string } = location): string {
  const given = new URLSearchParams(search).get("background");
  return given === "" && new RegExp(`^${HEX}$`, "i").test(hash) ? hash : (given ?? "");
}

/** Whoever opens or embeds the page may choose the colour behind it. */
export function applyPageBackground(): void {
  const colour = readPageBackgroundParam().trim();
  if (!isSafeCssColor(colour)) return;
  document.documentElement.style.setProperty("--page-bg", colour);
  document.documentElement.style.setProperty("--public-service-background", colour);
}
