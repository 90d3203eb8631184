/*
 * Keeps the last written items in memory for `read` and, outside tests, also carries them into the
 * focused window's page. The contents travel there as base64 text: `encode` packs every type of
 * every item, and `writeInPage` turns them back into blobs for the browser's own clipboard.
 */
import { underTest } from "../mode.ts";
import { openWindows } from "../windows/openWindows.ts";

export class ClipboardItem {
  readonly types: string[];
  readonly #contents: Record<string, string | Blob>;

  constructor(contents: Record<string, string | Blob>) {
    this.types = Object.keys(contents);
    this.#contents = contents;
  }

  async getType(type: string): Promise<Blob> {
    const content = this.#contents[type];
    if (content === undefined) throw new Error(`The type '${type}' was not found in the ClipboardItem`);
    return new Blob([content], { type });
  }
}

let written: ClipboardItem[] = [];

/** Writes reach the system's clipboard through the focused page. Reads see only what was written here. */
export const clipboard = {
  read: async () => written,
  writeText: (text: string) => clipboard.write([new ClipboardItem({ "text/plain": text })]),
  async write(items: ClipboardItem[]): Promise<void> {
    // Set before the focus is checked, so `read` returns the new items even when the write then
    // fails.
    written = items;
    if (underTest) return;
    const focused = [...openWindows].find((window) => window.isFocused());
    if (!focused) throw new Error("Without a focused window the clipboard is out of reach.");
    const contents = await Promise.all(items.flatMap((item) => item.types.map((type) => encode(item, type))));
    await focused.webContents.world.run(writeInPage, contents);
  },
};

async function encode(item: ClipboardItem, type: string): Promise<{ type: string; base64: string }> {
  return { type, base64: Buffer.from(await (await item.getType(type)).arrayBuffer()).toString("base64") };
}

function writeInPage(contents: { type: string; base64: string }[]): Promise<void> {
  const blobs = contents.map(({ type, base64 }) => {
    // `atob` yields one character per byte, with codes from 0 to 255, so the codes are the bytes.
    return [type, new Blob([Uint8Array.from(atob(base64), (sign) => sign.charCodeAt(0))], { type })];
  });
  // All contents merge into one item. If two items had the same type, the later one wins.
  return navigator.clipboard.write([new window.ClipboardItem(Object.fromEntries(blobs))]);
}
