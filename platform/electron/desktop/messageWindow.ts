/*
 * Asks a question in a small browser window and promises the index of the chosen button. Each
 * button is a link whose address ends in its index, so a click arrives as a navigation, which is
 * stopped and read. Closing the window, an abort and a failed load lead to `cancelId` instead.
 */
import type { MessageBoxOptions } from "electron";
import { BrowserWindow } from "../windows/BrowserWindow.ts";

/** A link here is an answer. Nobody ever goes there. */
const ANSWER_URL = "https://answer.invalid/";

const STYLE = `
  body { margin: 24px; font: 14px/20px system-ui, sans-serif; white-space: pre-line; }
  h1 { margin: 0 0 12px; font-size: 16px; }
  nav { display: flex; justify-content: flex-end; gap: 8px; margin-top: 24px; }
  a { padding: 8px 16px; border-radius: 8px; background: #e4e9ea; color: #17212b; text-decoration: none; }
`;

/** Settles with the number of the chosen button. */
export function askInWindow(options: MessageBoxOptions): Promise<number> {
  const { title = "", message, detail = "", buttons = ["OK"], cancelId = 0, signal } = options;
  const { promise, resolve } = Promise.withResolvers<number>();
  const window = new BrowserWindow({ width: 520, height: 320, title });
  const links = buttons.map((label, index) => `<a href="${ANSWER_URL}${index}">${escapeText(label)}</a>`);
  const page =
    `<!doctype html><html lang="ru"><meta charset="utf-8"><title>${escapeText(title)}</title><style>${STYLE}</style>` +
    `<h1>${escapeText(message)}</h1>${escapeText(detail)}<nav>${links.join("")}</nav></html>`;

  window.on("closed", () => resolve(cancelId));
  signal?.addEventListener("abort", () => window.isDestroyed() || window.close());
  window.webContents.on("will-navigate", (event: { url: string; preventDefault(): void }) => {
    event.preventDefault();
    // An address that ends in "/2" gives 2. This must come before the window closes, because the
    // "closed" handler resolves with `cancelId` and only the first call counts.
    resolve(Number(event.url.slice(ANSWER_URL.length)));
    window.close();
  });
  window.loadURL(`data:text/html;charset=utf-8,${encodeURIComponent(page)}`).catch(() => window.close());
  return promise;
}

/**
 * The ampersand goes first, or the one in "&lt;" would be escaped again. Quotes stay as they are,
 * so the result suits text between tags but not attribute values.
 */
function escapeText(text: string): string {
  return text.replaceAll("&", "&amp;").replaceAll("<", "&lt;");
}
