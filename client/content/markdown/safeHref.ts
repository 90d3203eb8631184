const SAFE_SCHEMES = new Set(["http:", "https:", "mailto:"]);

/** The target when it may stand in a link, else the empty text. */
export function safeHref(target: string): string {
  const href = target.trim();
  if (/^(?:[/#]|data:)/.test(href)) return href;
  return SAFE_SCHEMES.has(URL.parse(href)?.protocol ?? "") ? href : "";
}
