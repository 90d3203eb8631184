import { readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { placeRoomMedia } from "../../scripts/roomMediaFolder.ts";
import { temporaryFolder } from "../testing/testHost.ts";
import { roomRuntime } from "./roomRuntime.ts";

const { platform, arch } = process;

test.each<[string, (folder: string) => void, boolean]>([
  ["as it was made", () => {}, true],
  ["with a changed program", (folder) => writeFileSync(join(folder, "room-media"), "#!/bin/sh\nrm"), false],
  ["with a missing licence", (folder) => rmSync(join(folder, "COPYING.x264")), false],
  [
    "with a link in place of a file",
    (folder) => {
      rmSync(join(folder, "SOURCE.txt"));
      symlinkSync(join(folder, "COPYING.x264"), join(folder, "SOURCE.txt"));
    },
    false,
  ],
  [
    "with checksums in capitals",
    (folder) => {
      const file = join(folder, "manifest.json");
      writeFileSync(
        file,
        readFileSync(file, "utf8").replaceAll(/"[\da-f]{64}"/g, (digest) => digest.toUpperCase()),
      );
    },
    false,
  ],
])("the programs for network cameras are used from a folder %s: %s", async (_state, change, isUsed) => {
  const appDir = temporaryFolder();
  await placeRoomMedia(appDir, "/usr/bin/ffmpeg");
  const folder = join(appDir, "room-media", `${platform}-${arch}`);
  change(folder);
  expect((await roomRuntime(folder, platform, arch)) !== null).toBe(isUsed);
  expect(await roomRuntime(folder, platform, "other")).toBeNull();
});
