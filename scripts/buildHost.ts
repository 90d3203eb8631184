import { copyFile, mkdir, readFile, rm, symlink, writeFile } from "node:fs/promises";
import { join, resolve } from "node:path";
import { pathToFileURL } from "node:url";
import { build, type Plugin } from "vite";
import { APP_NAME } from "../host/appIdentity.ts";
import { HOST_PROGRAM_FILES } from "../shared/desktop/hostFiles.ts";
import { ROOT } from "./buildClient.ts";
import { placeRoomMedia } from "./roomMediaFolder.ts";

export interface HostBuildOptions {
  /** The real desktop shell, or the stand-in for it that runs on plain Node.js. */
  shell: "electron" | "stand-in";
  /** Becomes the application folder: `package.json`, `host/` and the client's `renderer-dist/`. */
  outDir?: string;
  /** A client that was built elsewhere, to be linked in as `renderer-dist/`. */
  clientDir?: string;
}

export const RUNTIME_CONFIG_FILE = join(ROOT, "resources/host/desktop-runtime-config.json");

const FILES_BESIDE_THE_HOST = {
  "runtime-config.json": RUNTIME_CONFIG_FILE,
  "VelmoTrayTemplate.png": join(ROOT, "resources/host/VelmoTrayTemplate.png"),
  "VelmoTrayTemplate@2x.png": join(ROOT, "resources/host/VelmoTrayTemplate@2x.png"),
  "velmo-favicon.png": join(ROOT, "resources/public/velmo-favicon.png"),
};

/** Bundles the host with everything it imports, so that the application folder needs no `node_modules`. */
export async function buildHost({ shell, outDir = join(ROOT, "dist"), clientDir }: HostBuildOptions) {
  const appDir = resolve(outDir);
  const main = join(appDir, HOST_PROGRAM_FILES.main);
  await rm(join(appDir, "host"), { recursive: true, force: true });
  await mkdir(join(appDir, "host"), { recursive: true });
  await Promise.all([
    bundle("host/main.ts", appDir, HOST_PROGRAM_FILES.main, shell === "stand-in" ? [standInAlias()] : []),
    bundle("host/bridge/preload.ts", appDir, HOST_PROGRAM_FILES.preload),
    bundle("host/capture/picker/pickerPreload.ts", appDir, HOST_PROGRAM_FILES.pickerPreload),
    bundle("host/control/bar/controlBarPreload.ts", appDir, HOST_PROGRAM_FILES.controlBarPreload),
    ...Object.entries(FILES_BESIDE_THE_HOST).map(([name, source]) => copyFile(source, join(appDir, "host", name))),
    writeManifest(appDir),
    ...(process.platform === "linux" ? [placeInputHelper(appDir)] : []),
    ...(process.platform === "win32" ? [] : [placeRoomMedia(appDir)]),
  ]);
  if (clientDir) await linkClient(resolve(clientDir), join(appDir, "renderer-dist"));
  return { appDir, main };
}

/** A sandboxed preload script has to be one CommonJS file that requires nothing but "electron". */
async function bundle(entry: string, outDir: string, file: string, plugins: Plugin[] = []): Promise<void> {
  await build({
    configFile: false,
    root: ROOT,
    publicDir: false,
    logLevel: "warn",
    plugins,
    ssr: { noExternal: true, external: ["electron"] },
    build: {
      ssr: entry,
      outDir,
      emptyOutDir: false,
      target: "node24",
      rolldownOptions: {
        output: { format: file.endsWith(".cjs") ? "cjs" : "es", entryFileNames: file, codeSplitting: false },
      },
    },
  });
}

/** The one place that chooses the shell. The stand-in is not bundled: Node.js runs its sources where they lie. */
function standInAlias(): Plugin {
  const standIn = (file: string) => ({ id: pathToFileURL(join(ROOT, "platform/electron", file)).href, external: true });
  return {
    name: "stand-in-shell",
    enforce: "pre",
    resolveId(source) {
      if (source === "electron") return standIn("electron.ts");
      return source.endsWith("/shellServices.ts") ? standIn("shellServices.ts") : null;
    },
  };
}

/** For trials: other systems need a native program, and an installer takes nothing from here. */
async function placeInputHelper(appDir: string): Promise<void> {
  const folder = join(appDir, "input-helper", `${process.platform}-${process.arch}`);
  const file = "velmo-input.mjs";
  // The host ends a program that is silent for 1.5 s, also while it starts. From its sources it would start in twice the
  // time, and on a busy computer be ended again and again.
  await bundle("platform/velmoInput/velmoInput.ts", folder, file, [leaveOutside("x11")]);
  await writeFile(join(folder, "velmo-input"), `#!/bin/sh\nexec "${process.execPath}" "${join(folder, file)}"\n`, {
    mode: 0o755,
  });
}

/** The bundle loads this package from where it lies. */
function leaveOutside(name: string): Plugin {
  return {
    name: "leave-outside",
    enforce: "pre",
    resolveId: (source) => (source === name ? { id: import.meta.resolve(name), external: true } : null),
  };
}

async function writeManifest(appDir: string): Promise<void> {
  const { name, version, description } = JSON.parse(await readFile(join(ROOT, "package.json"), "utf8"));
  const manifest = { name, productName: APP_NAME, version, description, type: "module", main: HOST_PROGRAM_FILES.main };
  await writeFile(join(appDir, "package.json"), `${JSON.stringify(manifest, null, 2)}\n`);
}

async function linkClient(clientDir: string, place: string): Promise<void> {
  if (clientDir === place) return;
  await rm(place, { recursive: true, force: true });
  await symlink(clientDir, place, "junction");
}
