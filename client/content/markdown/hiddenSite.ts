// Tried from the start of a word only: from each sign, a long one with many dots would freeze the page.
const NAMED_SITE =
  /(?<=:\/\/)[\p{L}\w.-]*[\p{L}\d]|(?<![\p{L}\w.-])[\p{L}\w.-]+\.(?:ru|рф|su|me|com|org|net)(?!\.?[\p{L}\d-])/iu;

/** " (evil.example)": stands behind a link whose words name another site than it leads to. Otherwise empty. */
export function hiddenSite(words: string, href: string): string {
  // Copied addresses have soft hyphens and other signs that nobody sees.
  const [name] = NAMED_SITE.exec(words.replace(/\p{Default_Ignorable_Code_Point}/gu, "")) ?? [];
  if (!name) return "";
  const named = URL.parse(`https://${name}`);
  // As a browser reads it: a path names no other site, but "//evil.example" only looks like a path.
  const site = URL.parse(href, named?.href)?.hostname;
  const isNamed = named && `.${site}`.endsWith(`.${named.hostname.replace(/^www\./, "")}`);
  return !site || isNamed ? "" : ` (${site})`;
}
