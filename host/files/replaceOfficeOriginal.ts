import { randomUUID } from "node:crypto";
import { open, rename, rm, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { asRecord, isOneOf } from "../../shared/untrusted.ts";

const ZONE_MARKER = "[ZoneTransfer]\r\nZoneId=3\r\nHostUrl=about:internet\r\n";

interface WriteGuard {
  signal: AbortSignal;
  /** Throws when the save may no longer finish. */
  checkOwner(): void;
}

/** The chosen path is never opened for writing: it holds either what it held, or the whole document. */
export async function replaceOfficeOriginal(
  target: string,
  bytes: Uint8Array,
  platform: NodeJS.Platform,
  { signal, checkOwner }: WriteGuard,
): Promise<void> {
  // In the same folder, so that one rename finishes the save.
  const temporary = join(dirname(target), `.velmo-${randomUUID()}.tmp`);
  const file = await open(temporary, "wx", 0o600);
  try {
    try {
      await file.writeFile(bytes, { signal });
      await file.sync();
    } finally {
      await file.close();
    }
    if (platform === "win32") await markAsDownloaded(temporary);
    checkOwner();
    await rename(temporary, target);
  } catch (error) {
    await rm(temporary, { force: true });
    throw error;
  }
}

/** Office programs open a file with this mark in their protected view. */
async function markAsDownloaded(file: string): Promise<void> {
  try {
    await writeFile(`${file}:Zone.Identifier`, ZONE_MARKER, { flush: true });
  } catch (error) {
    const volumeHasNoStreams = isOneOf(["EINVAL", "ENOENT", "ENOTSUP"], asRecord(error).code);
    if (!volumeHasNoStreams) throw error;
  }
}
