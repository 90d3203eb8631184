const MARKDOWN_LINK = /\[[^[\]]*\]\((https?:\/\/[^\s()[\]<>]+)\)/gi;
const ESCAPED_PUNCTUATION = /\\([!-/:-@[-`{-~])/g;
/** Brackets belong to an address only in pairs; a lone one closes the remark around it. */
const LINK = /(?:https?:\/\/|www\.)(?:[^\s<>"'`()]|\([^\s<>"'`()]*\))+/gi;
/** Also the signs that end a bold or a struck address. */
const TRAILING_PUNCTUATION = /(?<![,.;:!?*~])[,.;:!?*~]+$/;

/** The distinct web links of a text in their order, without those to our own attachments. */
export function extractMessageLinks(text: string): string[] {
  const bare = text.replace(MARKDOWN_LINK, (_, address: string) => `<${address.replace(ESCAPED_PUNCTUATION, "$1")}>`);
  const links = (bare.match(LINK) ?? []).map((link) => link.replace(TRAILING_PUNCTUATION, ""));
  return [...new Set(links)].filter((link) => !isAttachmentLink(link));
}

export function linkHostLabel(link: string): string {
  return parseLink(link)?.hostname.replace(/^www\./, "") || link;
}

function isAttachmentLink(link: string): boolean {
  const url = parseLink(link);
  if (!url) return false;
  return url.pathname.includes("/v1/attachments/") || (url.pathname === "/asset" && url.searchParams.has("path"));
}

function parseLink(link: string): URL | null {
  return URL.parse(/^www\./i.test(link) ? `https://${link}` : link);
}
