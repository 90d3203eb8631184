import { createHash } from "node:crypto";
import { createReadStream } from "node:fs";
import { lstat, readFile } from "node:fs/promises";
import { join } from "node:path";
import { pipeline } from "node:stream/promises";
import { asRecord } from "../../shared/untrusted.ts";

/** An installer ships these with the programs. */
export const LICENCES_AND_SOURCES = [
  "COPYING.GPLv2",
  "COPYING.x264",
  "SOURCE.txt",
  "ffmpeg-source.tar.xz",
  "ffmpeg-patches.patch",
  "x264-source.tar.bz2",
  "x264-config.h",
];

/** The programs for network cameras, or null unless the folder is complete and every file is the one it was built of. */
export async function roomRuntime(
  directory: string,
  platform: string,
  arch: string,
): Promise<{ binary: string; ffmpeg: string } | null> {
  const suffix = platform === "win32" ? ".exe" : "";
  const [binary, ffmpeg] = [`room-media${suffix}`, `ffmpeg${suffix}`];
  try {
    const manifest = asRecord(JSON.parse(await readFile(join(directory, "manifest.json"), "utf8")));
    const files = asRecord(manifest.files);
    const isForHere = manifest.version === 1 && manifest.platform === platform && manifest.arch === arch;
    const isComplete = [binary, ffmpeg, ...LICENCES_AND_SOURCES].every((name) => Object.hasOwn(files, name));
    if (!isForHere || !isComplete) return null;
    const checks = Object.entries(files).map(([name, digest]) => isGenuine(directory, name, digest));
    if (!(await Promise.all(checks)).every(Boolean)) return null;
    return { binary: join(directory, binary), ffmpeg: join(directory, ffmpeg) };
  } catch {
    return null;
  }
}

async function isGenuine(directory: string, name: string, digest: unknown): Promise<boolean> {
  if (!/^[\w.-]+$/.test(name)) return false;
  const path = join(directory, name);
  if (!(await lstat(path)).isFile()) return false;
  const hash = createHash("sha256");
  await pipeline(createReadStream(path), hash);
  return hash.digest("hex") === digest;
}
