/*
 * Copies a message's file from the archive into the file store and builds the attachment from the
 * stored copy and its first bytes.
 */
import { open } from "node:fs/promises";
import { basename } from "node:path";
import { guessMimeType } from "../../../../shared/mimeTypes.ts";
import type { FileStore } from "../../fileStore.ts";
import type { StoredAttachment } from "../../organisation.ts";
import { attachmentOf } from "../attachments/storedAttachment.ts";
import type { ExportArchive } from "./exportArchive.ts";
import type { ExportedMessage } from "./exportedChat.ts";

const HEAD_BYTES = 512 * 1024;

/** The message's file, copied out of the archive. */
export async function importMedia(
  files: FileStore,
  archive: ExportArchive,
  { filePath = "", fileName = basename(filePath) }: ExportedMessage,
): Promise<StoredAttachment | undefined> {
  const found = filePath ? archive.find(filePath) : undefined;
  // The caller decides what a missing file means.
  if (!found) return undefined;
  const file = await files.receive(await found.open(), { name: fileName, type: guessMimeType(filePath) });
  return attachmentOf(file, await headOf(files.pathOf(file)));
}

/**
 * A file shorter than the buffer is cut to what was read: 10,000 bytes give 10,000, not 524,288
 * with a tail of zeros. The handle closes on leaving, even after an error.
 */
async function headOf(path: string): Promise<Uint8Array> {
  await using file = await open(path);
  const { buffer, bytesRead } = await file.read(Buffer.alloc(HEAD_BYTES), 0, HEAD_BYTES, 0);
  return buffer.subarray(0, bytesRead);
}
