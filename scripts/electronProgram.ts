import { execFile } from "node:child_process";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { promisify } from "node:util";
import { ROOT } from "./buildClient.ts";
import { localFolder } from "./sampleServer.ts";

const PACKAGE = join(ROOT, "node_modules/electron");
const DOWNLOAD_WAIT_MS = 45_000;
const run = promisify(execFile);

/**
 * The real shell's program, if it is installed or can be within a short time, and starts on this computer.
 * `VELMO_SHELL=stand-in` does without it.
 */
export async function obtainElectron(): Promise<string | null> {
  if (process.env.VELMO_SHELL === "stand-in") return null;
  const program = installedProgram() ?? (await download());
  return program && (await canStart(program)) ? program : null;
}

/** Importing the package would tell the same, but start a download without a time limit. */
function installedProgram(): string | null {
  const pathFile = join(PACKAGE, "path.txt");
  const program = existsSync(pathFile) && join(PACKAGE, "dist", readFileSync(pathFile, "utf8"));
  return program && existsSync(program) ? program : null;
}

/** A failure is remembered for this version, so that only the first start waits. */
async function download(): Promise<string | null> {
  const { version } = JSON.parse(readFileSync(join(PACKAGE, "package.json"), "utf8"));
  const failureNote = join(localFolder(), `electron-${version}-unavailable.txt`);
  if (existsSync(failureNote)) return null;
  console.log(`Downloading Electron (for ${DOWNLOAD_WAIT_MS / 1000} seconds at most)…`);
  try {
    await run(process.execPath, [join(PACKAGE, "install.js")], { timeout: DOWNLOAD_WAIT_MS });
  } catch (error) {
    writeFileSync(failureNote, `${error}\n`);
    console.log("Electron could not be downloaded. To try again without a time limit: npx install-electron --no");
  }
  return installedProgram();
}

/** On Linux it may lack libraries, or the right to set up its sandbox. */
async function canStart(program: string): Promise<boolean> {
  if (process.platform !== "linux") return true;
  try {
    await run(program, ["--version", ...(process.getuid?.() === 0 ? ["--no-sandbox"] : [])], { timeout: 15_000 });
    return true;
  } catch (error) {
    console.log(`Electron is installed but does not start: ${error}`);
    return false;
  }
}
