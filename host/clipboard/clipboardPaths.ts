import { posix, win32 } from "node:path";
import { fileURLToPath } from "node:url";

/** The raw content of one clipboard format; empty when the clipboard does not offer it. */
export type ReadClipboardFormat = (format: string) => Promise<Buffer>;

const URI_LIST_FORMATS = ["text/uri-list", "public.file-url", "x-special/gnome-copied-files"];

/** The size of the header that Windows puts before a list of dropped files. */
const DROPFILES_BYTES = 20;

/** The files copied in the system's file manager, each once, as absolute paths. No file is opened. */
export async function collectClipboardFilePaths(
  read: ReadClipboardFormat,
  platform: NodeJS.Platform,
): Promise<string[]> {
  const references: string[] = [];
  for (const format of URI_LIST_FORMATS) references.push(...parseUriList(await read(format)));
  if (platform === "darwin") references.push(...parseMacFilenamesPboard(await read("NSFilenamesPboardType")));
  if (platform === "win32") {
    references.push(
      ...parseWindowsDropFiles(await read("CF_HDROP")),
      ...parseWindowsDropFiles(await read("FileNameW")),
    );
  }
  const paths = toPaths(references, platform);
  if (paths.length > 0 || platform !== "win32") return paths;
  // Only as a last resort: this format repeats the first file in a legacy code page, which garbles a Russian name.
  return toPaths((await read("FileName")).toString("latin1").split("\0"), platform);
}

function parseUriList(bytes: Buffer): string[] {
  return bytes.toString("utf8").split(/\0|\r?\n/);
}

function parseMacFilenamesPboard(bytes: Buffer): string[] {
  return Array.from(bytes.toString("utf8").matchAll(/<string>(.*?)<\/string>/gs), ([, text = ""]) =>
    decodeXmlText(text),
  );
}

function parseWindowsDropFiles(bytes: Buffer): string[] {
  const offset = bytes.length >= DROPFILES_BYTES ? bytes.readUInt32LE(0) : 0;
  if (offset < DROPFILES_BYTES || offset >= bytes.length) return bytes.toString("utf16le").split("\0");
  const isWide = bytes.readUInt32LE(16) !== 0;
  return bytes.toString(isWide ? "utf16le" : "latin1", offset).split("\0");
}

/** In one pass, so that what a reference decodes to is never decoded again. */
function decodeXmlText(text: string): string {
  const named: Record<string, string> = { quot: '"', apos: "'", gt: ">", lt: "<", amp: "&" };
  return text.replace(/&(#x[\da-fA-F]+|#\d+|quot|apos|gt|lt|amp);/g, (_reference, name: string) => {
    const codePoint = Number(name.replace("#", "0"));
    return named[name] ?? (codePoint <= 0x10ffff ? String.fromCodePoint(codePoint) : "");
  });
}

function toPaths(references: string[], platform: NodeJS.Platform): string[] {
  return [...new Set(references.flatMap((reference) => toPath(reference.trim(), platform === "win32") ?? []))];
}

/** Null for comments, for the "copy" and "cut" lines, for relative paths and for other schemes. */
function toPath(reference: string, windows: boolean): string | null {
  if (!/^file:/i.test(reference)) {
    return (windows ? win32 : posix).isAbsolute(reference) || /^[a-z]:[\\/]/i.test(reference) ? reference : null;
  }
  try {
    return fileURLToPath(reference, { windows });
  } catch {
    return null;
  }
}
