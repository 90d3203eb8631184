/** The server is an older installation: it answers the discovery address with the web app. */
export class LegacyLoginDiscoveryUnavailable extends Error {
  override readonly name = "LegacyLoginDiscoveryUnavailable";

  constructor() {
    super("The legacy Velmo server does not expose login discovery");
  }
}

const MAX_PAGE_LENGTH = 65_536;

/** Strict on purpose: the page of a proxy or a captive portal must not pass for an older server. */
export function isAppIndexPage(response: Response, text: string): boolean {
  if (response.status !== 200 || response.redirected || text.length > MAX_PAGE_LENGTH) return false;
  return (
    mediaTypeOf(response) === "text/html" &&
    /^\s*(<!doctype html[^>]*>\s*)?<html[\s>]/i.test(text) &&
    hasElement(text, /<link\s[^<>]*>/gi, { rel: "icon", href: "/velmo-favicon\\.png" }) &&
    hasElement(text, /<div\s[^<>]*>\s*<\/div>/gi, { id: "root" }) &&
    hasElement(text, /<script\s[^<>]*>\s*<\/script>/gi, { type: "module", src: "/assets/index-[\\w-]+\\.js" })
  );
}

export function mediaTypeOf(response: Response): string {
  return (response.headers.get("Content-Type") ?? "").replace(/;.*/, "").trim().toLowerCase();
}

function hasElement(html: string, elements: RegExp, valuePatterns: Record<string, string>): boolean {
  const attributes = Object.entries(valuePatterns).map(
    ([name, value]) => new RegExp(`\\s${name}\\s*=\\s*(["'])${value}\\1`, "i"),
  );
  return (html.match(elements) ?? []).some((element) => attributes.every((attribute) => attribute.test(element)));
}
