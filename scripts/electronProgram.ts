import { execFile } from "node:child_process";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { promisify } from "node:util";
import { ROOT } from "./buildClient.ts";
import { localFolder } from "./sampleServer.ts";

const PACKAGE = join(ROOT, "node_modules/electron");
const DOWNLOAD_WAIT_MS = 45_000;
/** Long enough to unlock a keyring that asks for its password. */
const CHECK_WAIT_MS = 45_000;
const run = promisify(execFile);

/**
 * The real shell's program, if it is installed or can be within a short time, and is usable on this computer.
 * `VELMO_SHELL=stand-in` does without it.
 */
export async function obtainElectron(): Promise<string | null> {
  if (process.env.VELMO_SHELL === "stand-in") return null;
  const program = installedProgram() ?? (await download());
  return program && (await isUsable(program)) ? program : null;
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
    console.log("Electron could not be downloaded. To try again without a time limit: npx --no install-electron");
  }
  return installedProgram();
}

/** On Linux it may lack libraries, the right to set up its sandbox, or a keyring, without which nobody can sign in. */
export async function isUsable(program: string): Promise<boolean> {
  if (process.platform !== "linux") return true;
  const checks = [
    ["--version", "Electron is installed but does not start"],
    [join(import.meta.dirname, "keyringProbe.cjs"), "Electron finds no keyring to keep a session in, or no display"],
  ] as const;
  for (const [argument, finding] of checks) {
    try {
      await run(program, [argument, ...electronSwitches()], { env: electronEnvironment(), timeout: CHECK_WAIT_MS });
    } catch (error) {
      console.log(`${finding}, so the stand-in takes its place. ${error}`);
      return false;
    }
  }
  return true;
}

/** As root it only starts without its sandbox. */
export function electronSwitches(): string[] {
  return process.getuid?.() === 0 ? ["--no-sandbox"] : [];
}

export function electronEnvironment(): NodeJS.ProcessEnv {
  // Editors built on the same shell set this variable in their terminals, and it would turn the program into Node.js.
  const { ELECTRON_RUN_AS_NODE: _asNode, ...inherited } = process.env;
  return inherited;
}
