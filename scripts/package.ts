// Makes installers in release/, for this system or for those named: `npm run package -- --win --linux`.
// Builds for macOS can be made on macOS only. VELMO_DESKTOP_UPDATES_URL says where they will look for updates.
import { build } from "electron-builder";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { parseArgs } from "node:util";
import { messageOf } from "../shared/untrusted.ts";
import { buildClient, ROOT } from "./buildClient.ts";
import { firstLoadBudget } from "./firstLoadBudget.ts";
import { builderConfiguration } from "./packaging/builderConfiguration.ts";
import { stageApp } from "./packaging/stageApp.ts";

const DOWNLOAD_FAILURE =
  /ENOTFOUND|EAI_AGAIN|ECONN|ETIMEDOUT|ENETUNREACH|fetch failed|download|Response code|tunneling/i;

const { values: systems } = parseArgs({
  options: { win: { type: "boolean" }, mac: { type: "boolean" }, linux: { type: "boolean" } },
});
const scratch = await mkdtemp(join(tmpdir(), "velmo-package-"));
try {
  const appDir = join(scratch, "app");
  const budget = firstLoadBudget();
  const clientDir = await buildClient(join(scratch, "client"), [budget]);
  if (!budget.isKept()) throw new Error("No installer was made: a start loads too much.");
  await stageApp(appDir, clientDir);
  const installers = await build({
    projectDir: appDir,
    config: builderConfiguration(join(ROOT, "release"), process.env.VELMO_DESKTOP_UPDATES_URL || undefined),
    publish: "never",
    // An empty list stands for the targets of the configuration.
    ...Object.fromEntries(Object.keys(systems).map((system) => [system, []])),
  });
  console.log(["Made:", ...installers].join("\n  "));
} catch (error) {
  console.error(DOWNLOAD_FAILURE.test(messageOf(error)) ? explainDownloadFailure(error) : error);
  process.exitCode = 1;
} finally {
  await rm(scratch, { recursive: true, force: true });
}

function explainDownloadFailure(error: unknown): string {
  return `
No installer was made: the Electron program or a packaging tool could not be downloaded.
  ${messageOf(error)}
Packaging needs access to GitHub releases, or to mirrors named in ELECTRON_MIRROR and ELECTRON_BUILDER_BINARIES_MIRROR.
The application itself runs without them: \`npm start\` falls back to the stand-in shell.`;
}
