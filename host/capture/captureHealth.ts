import { statfs } from "node:fs/promises";
import { freemem, totalmem } from "node:os";

/** macOS ends a screen capture without a word when disk or memory runs short; this record shows whether it had. */
export async function screenCaptureHealth(volumePath: string) {
  const volume = await statfs(volumePath).catch(() => null);
  return {
    availableDiskGiB: volume && Math.max(0, Math.floor((volume.bavail * volume.bsize) / 2 ** 30)),
    freeMemoryPercent: Math.round((100 * freemem()) / totalmem()),
    shellVersion: process.versions.electron ?? null,
    engineVersion: process.versions.chrome ?? null,
  };
}
