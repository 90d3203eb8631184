import { createHash } from "node:crypto";
import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { LICENCES_AND_SOURCES } from "../host/rooms/roomRuntime.ts";
import { ROOT } from "./buildClient.ts";
import { findProgram } from "./chromium.ts";

/**
 * What a meeting-room computer needs for network cameras, for trials: our own program and the installed FFmpeg. Without
 * FFmpeg there is no folder, and network cameras are not offered.
 */
export async function placeRoomMedia(appDir: string, ffmpeg = findProgram("ffmpeg")): Promise<void> {
  if (!ffmpeg) return;
  const folder = join(appDir, "room-media", `${process.platform}-${process.arch}`);
  await mkdir(folder, { recursive: true });
  const program = join(ROOT, "platform/roomMedia/roomMedia.ts");
  // It is started without an environment, so nothing is looked up in a path.
  const contents: Record<string, string> = {
    "room-media": `#!/bin/sh\nexec "${process.execPath}" "${program}" "$@"\n`,
    ffmpeg: `#!/bin/sh\nexec "${ffmpeg}" "$@"\n`,
    ...Object.fromEntries(LICENCES_AND_SOURCES.map((name) => [name, "Only an installer holds this file.\n"])),
  };
  const files: Record<string, string> = {};
  for (const [name, content] of Object.entries(contents)) {
    await writeFile(join(folder, name), content, { mode: 0o755 });
    files[name] = createHash("sha256").update(content).digest("hex");
  }
  const { platform, arch } = process;
  await writeFile(join(folder, "manifest.json"), JSON.stringify({ version: 1, platform, arch, files }));
}
