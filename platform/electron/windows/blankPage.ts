import type { BrowserWindowConstructorOptions } from "electron";

const MARK = "data:text/html;blank;charset=utf-8,";

/** What a new window shows until its page is there. */
export function blankPage({ title = "", backgroundColor = "#fff" }: BrowserWindowConstructorOptions): string {
  // Without any title the window would show this address.
  const shownTitle = title.replaceAll("<", "&lt;") || "&nbsp;";
  return MARK + encodeURIComponent(`<title>${shownTitle}</title><body style="background: ${backgroundColor}">`);
}

export function isBlankPage(url: string): boolean {
  return url.startsWith(MARK);
}
