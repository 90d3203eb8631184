import { open, stat } from "node:fs/promises";
import { basename } from "node:path";
import type { ClipboardFile, ClipboardFilesResult, ClipboardRejection } from "../../shared/desktop/bridge.ts";
import { guessMimeType } from "../../shared/mimeTypes.ts";

const MAX_CLIPBOARD_FILE_COUNT = 20;
const MAX_CLIPBOARD_FILE_BYTES = 64 * 2 ** 20;
const MAX_CLIPBOARD_TOTAL_BYTES = 128 * 2 ** 20;

interface MeasuredFile {
  path: string;
  name: string;
  size: number;
  lastModified: number;
}

/** All of the files or none. Every size is checked before the first byte is read. */
export async function readClipboardFiles(paths: string[]): Promise<ClipboardFilesResult> {
  const measured = await measure(paths);
  if (!Array.isArray(measured)) return { files: [], rejection: measured };

  const files: ClipboardFile[] = [];
  for (const { path, name, size, lastModified } of measured) {
    const bytes = await readFileAtExpectedSize(path, size).catch(() => "unreadable_file" as const);
    if (typeof bytes === "string") return { files: [], rejection: { code: bytes, name } };
    files.push({ name, type: guessMimeType(name), lastModified, bytes });
  }
  return { files, rejection: null };
}

export async function readFileAtExpectedSize(path: string, size: number): Promise<Uint8Array | "file_changed"> {
  const file = await open(path, "r");
  try {
    const content = new Uint8Array(size);
    for (let filled = 0; filled < size;) {
      const { bytesRead } = await file.read(content, filled, size - filled, filled);
      if (bytesRead === 0) return "file_changed";
      filled += bytesRead;
    }
    const beyond = await file.read(new Uint8Array(1), 0, 1, size);
    return beyond.bytesRead > 0 ? "file_changed" : content;
  } finally {
    await file.close();
  }
}

async function measure(paths: string[]): Promise<MeasuredFile[] | ClipboardRejection> {
  if (paths.length > MAX_CLIPBOARD_FILE_COUNT) {
    return { code: "too_many_files", maxFileCount: MAX_CLIPBOARD_FILE_COUNT };
  }
  const files: MeasuredFile[] = [];
  let total = 0;
  for (const path of paths) {
    const name = basename(path);
    const info = await stat(path).catch(() => null);
    if (!info?.isFile()) return { code: "unreadable_file", name };
    if (info.size > MAX_CLIPBOARD_FILE_BYTES) {
      return { code: "file_too_large", name, maxBytes: MAX_CLIPBOARD_FILE_BYTES };
    }
    total += info.size;
    if (total > MAX_CLIPBOARD_TOTAL_BYTES) return { code: "total_too_large", maxBytes: MAX_CLIPBOARD_TOTAL_BYTES };
    files.push({ path, name, size: info.size, lastModified: Math.trunc(info.mtimeMs) });
  }
  return files;
}
