import { HOST_PROGRAM_FILES } from "../desktop/hostFiles.ts";
import { asList, asText, isOneOf } from "../untrusted.ts";

const REDACTED = "[REDACTED_STACK_FILENAME]";
const ASSET_PREFIX = "app://renderer/assets/";
const ARCHIVE = "app.asar/";

const RUNTIME_FRAME_NAMES = [
  "<anonymous>",
  "native",
  "node:async_hooks",
  "node:internal/async_hooks",
  "node:domain",
  "node:events",
  "node:internal/event_target",
  "node:internal/modules/cjs/loader",
  "node:internal/modules/esm/loader",
  "node:internal/modules/esm/module_job",
  "node:internal/modules/run_main",
  "node:internal/process/task_queues",
  "node:internal/timers",
  "node:electron/js2c/browser_init",
  "node:electron/js2c/node_init",
  "node:electron/js2c/renderer_init",
  "node:electron/js2c/utility_init",
];

/** The names of the client's scripts that a report may mention. */
export function normalizeRendererAssetFilenames(names: unknown): string[] {
  return asList(names)
    .map(asText)
    .filter((name) => /^[\w.-]{1,160}\.js$/.test(name))
    .slice(0, 512);
}

/** A path tells who the user is, so a frame keeps its file only when that is known to be one of ours. */
export function sanitizeStackFilename(filename: string, assetFilenames: string[]): string {
  const address = filename.replace(/[?#].*/, "");
  if (address.startsWith(ASSET_PREFIX) && assetFilenames.includes(address.slice(ASSET_PREFIX.length))) return address;

  const path = address.startsWith("app:///") ? address.slice("app:///".length) : pathInsideArchive(filename);
  if (isOneOf(Object.values(HOST_PROGRAM_FILES), path)) return `app:///${path}`;
  return RUNTIME_FRAME_NAMES.includes(filename) ? filename : REDACTED;
}

function pathInsideArchive(filename: string): string | undefined {
  return filename.replaceAll("\\", "/").split(ARCHIVE).slice(1).at(-1);
}
