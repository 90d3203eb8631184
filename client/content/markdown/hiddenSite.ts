// Tried from the start of a word only: from each sign, a long one with many dots would freeze the page.
const NAMED_SITE =
  /(?<=:\/\/)[^\s/?#@:]*[\p{L}\d]|(?<![\p{L}\w.-])[\p{L}\w.-]+\.(?:ru|рф|com|org|net)(?!\.?[\p{L}\d-])/iu;

/** " (evil.example)": stands behind a link whose words name another site than it leads to. Otherwise empty. */
export function hiddenSite(words: string, href: string): string {
  const [name = ""] = NAMED_SITE.exec(words) ?? [];
  const named = URL.parse(`https://${name}`)?.hostname.replace(/^www\./, "");
  const site = URL.parse(href)?.hostname;
  return !site || !named || `.${site}`.endsWith(`.${named}`) ? "" : ` (${site})`;
}
