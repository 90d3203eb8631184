import { Arch, build, DIR_TARGET, Platform } from "electron-builder";
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { isBuiltin } from "node:module";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { builderConfiguration } from "./builderConfiguration.ts";
import { stageApp } from "./stageApp.ts";

/** All that the tool needs of the shell's program: the mark after which it finds the fuses, their version and count. */
const FUSE_WIRE = `dL7pKGdnNz796PbbjQWNKmHXBZaB9tsX\x01\x08${"1".repeat(8)}`;

interface ArchiveEntry {
  files?: Record<string, ArchiveEntry>;
}

// The tool checks the whole configuration against its schema first, the sections for other systems included.
test("the tool accepts the configuration, and packs what the host looks for and nothing else", async () => {
  const scratch = mkdtempSync(join(tmpdir(), "velmo-packaging-"));
  onTestFinished(() => rmSync(scratch, { recursive: true, force: true }));
  writeFiles(scratch, {
    "shell/electron": FUSE_WIRE,
    "shell/locales/ru.pak": "",
    "client/index.html": "",
    "client/velmo-favicon.png": "",
    "client/assets/index.js": "",
    "client/assets/index.js.map": "",
  });

  await stageApp(join(scratch, "app"), join(scratch, "client"));
  await build({
    projectDir: join(scratch, "app"),
    targets: Platform.LINUX.createTarget(DIR_TARGET, Arch.x64),
    config: { ...builderConfiguration(join(scratch, "release")), electronDist: join(scratch, "shell") },
    publish: "never",
  });

  const packed = join(scratch, "release/linux-unpacked");
  expect(listArchive(join(packed, "resources/app.asar")).sort()).toEqual([
    "host/VelmoTrayTemplate.png",
    "host/VelmoTrayTemplate@2x.png",
    "host/controlBarPreload.cjs",
    "host/main.js",
    "host/pickerPreload.cjs",
    "host/preload.cjs",
    "package.json",
    "renderer-dist/assets/index.js",
    "renderer-dist/desktop-runtime-config.json",
    "renderer-dist/index.html",
    "renderer-dist/velmo-favicon.png",
  ]);
  const runAsNodeFuse = readFileSync(join(packed, "velmo"), "latin1").at(-8);
  expect(runAsNodeFuse).toBe("0");

  // The archive has no node_modules, and a sandboxed preload script can load nothing but the shell's own module.
  const modules = (file: string) => loadedPackages(join(scratch, "app/host", file));
  expect(modules("preload.cjs")).toEqual(["electron"]);
  expect(modules("pickerPreload.cjs")).toEqual(["electron"]);
  expect(modules("controlBarPreload.cjs")).toEqual(["electron"]);
  expect(modules("main.js").filter((name) => !isBuiltin(name))).toEqual(["electron"]);
}, 60_000);

function loadedPackages(bundle: string): string[] {
  const code = readFileSync(bundle, "utf8").replace(/^\s*(\/?\*|\/\/).*/gm, "");
  return [
    ...new Set(Array.from(code.matchAll(/(?:require\(|^import .* from )"([\w@:/.-]+)"/gm), ([, name = ""]) => name)),
  ];
}

function writeFiles(folder: string, files: Record<string, string>): void {
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, name)), { recursive: true });
    writeFileSync(join(folder, name), content);
  }
}

/** An archive begins with its table of contents as JSON, after 16 bytes whose last four give the length. */
function listArchive(file: string): string[] {
  const archive = readFileSync(file);
  const list = ({ files }: ArchiveEntry, path: string[]): string[] =>
    files ? Object.entries(files).flatMap(([name, entry]) => list(entry, [...path, name])) : [path.join("/")];
  return list(JSON.parse(archive.toString("utf8", 16, 16 + archive.readUInt32LE(12))), []);
}
