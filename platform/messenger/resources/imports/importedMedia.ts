import { open } from "node:fs/promises";
import { basename, extname } from "node:path";
import type { FileStore } from "../../fileStore.ts";
import type { StoredAttachment } from "../../organisation.ts";
import { attachmentOf } from "../attachments/storedAttachment.ts";
import type { ExportArchive } from "./exportArchive.ts";
import type { ExportedMessage } from "./exportedChat.ts";

const TYPES: Record<string, string> = {
  ".gif": "image/gif",
  ".heic": "image/heic",
  ".jpeg": "image/jpeg",
  ".jpg": "image/jpeg",
  ".m4a": "audio/mp4",
  ".mov": "video/quicktime",
  ".mp3": "audio/mpeg",
  ".mp4": "video/mp4",
  ".ogg": "audio/ogg",
  ".pdf": "application/pdf",
  ".png": "image/png",
  ".wav": "audio/wav",
  ".webm": "video/webm",
  ".webp": "image/webp",
};

const HEAD_BYTES = 512 * 1024;

/** The message's file, copied out of the archive. */
export async function importMedia(
  files: FileStore,
  archive: ExportArchive,
  { filePath = "", fileName = basename(filePath) }: ExportedMessage,
): Promise<StoredAttachment | undefined> {
  const found = filePath ? archive.find(filePath) : undefined;
  if (!found) return undefined;
  const type = TYPES[extname(filePath).toLowerCase()] ?? "application/octet-stream";
  const file = await files.receive(await found.open(), { name: fileName, type });
  return attachmentOf(file, await headOf(files.pathOf(file)));
}

async function headOf(path: string): Promise<Uint8Array> {
  await using file = await open(path);
  const { buffer, bytesRead } = await file.read(Buffer.alloc(HEAD_BYTES), 0, HEAD_BYTES, 0);
  return buffer.subarray(0, bytesRead);
}
