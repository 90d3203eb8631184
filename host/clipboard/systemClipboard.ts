import { clipboard, ClipboardItem, nativeImage, type WebContents } from "electron";
import { setTimeout } from "node:timers/promises";
import type { ClipboardFilesResult, Outcome } from "../../shared/desktop/bridge.ts";
import { asRecord } from "../../shared/untrusted.ts";
import { isTrustedPermissionRequestingOrigin } from "../pages/pageAddresses.ts";
import { readClipboardFiles } from "./clipboardFiles.ts";
import { collectClipboardFilePaths } from "./clipboardPaths.ts";

const PATIENCE_MS = 300;

export async function copyText(text: unknown): Promise<Outcome> {
  await clipboard.writeText(String(text ?? ""));
  return { ok: true };
}

export async function copyImage(request: unknown): Promise<Outcome> {
  const { bytes } = asRecord(request);
  if (!(bytes instanceof Uint8Array || bytes instanceof ArrayBuffer)) return { ok: false };
  const image = nativeImage.createFromBuffer(Buffer.from(new Uint8Array(bytes)));
  if (image.isEmpty()) return { ok: false };
  const png = new Blob([new Uint8Array(image.toPNG())], { type: "image/png" });
  await clipboard.write([new ClipboardItem({ "image/png": png })]);
  return { ok: true };
}

/** The shell pastes, so the page needs no permission to read the clipboard. */
export function pastePlainText(page: WebContents): boolean {
  if (!isTrustedPermissionRequestingOrigin(page)) return false;
  page.pasteAndMatchStyle();
  return true;
}

/** Never fails, and never waits long: the page is frozen meanwhile, and another program may hold the clipboard. */
export function hasCopiedFiles(platform: NodeJS.Platform): Promise<boolean> {
  const answer = copiedPaths(platform).then(({ length }) => length > 0);
  return Promise.race([answer, setTimeout(PATIENCE_MS, false)]);
}

export async function readCopiedFiles(platform: NodeJS.Platform): Promise<ClipboardFilesResult> {
  return readClipboardFiles(await copiedPaths(platform));
}

/** A clipboard that another program holds, or a format that vanishes meanwhile, counts as empty. */
async function copiedPaths(platform: NodeJS.Platform): Promise<string[]> {
  const items = await clipboard.read().catch(() => []);
  return collectClipboardFilePaths((format) => readFormat(items, format).catch(() => Buffer.alloc(0)), platform);
}

async function readFormat(items: ClipboardItem[], format: string): Promise<Buffer> {
  // The shell offers a format that has no media type under a wrapped name.
  const names = [format, `electron application/osclipboard;format="${format}"`];
  for (const item of items) {
    const type = item.types.find((offered) => names.includes(offered));
    const content = type && (await item.getType(type));
    if (content instanceof Blob) return Buffer.from(await content.arrayBuffer());
  }
  return Buffer.alloc(0);
}
