import { spawn } from "node:child_process";
import { runOnStandIn } from "../platform/electron/runOnStandIn.ts";
import { buildHost } from "./buildHost.ts";
import { findChromium } from "./chromium.ts";
import { obtainElectron } from "./electronProgram.ts";

export interface Desktop {
  /** Starts the application for one person, in a profile folder of their own. Seat "1/2" is the left half of the screen. */
  open(person: { serverOrigin: string; profileDir: string; seat: string }): RunningDesktop;
}

export interface RunningDesktop {
  exited: Promise<void>;
  stop(): Promise<void>;
}

const STOP_WAIT_MS = 10_000;

/** Builds the host for the real shell where that can be had, else for the stand-in. Null when neither can run. */
export async function prepareDesktop({ clientDir }: { clientDir: string }): Promise<Desktop | null> {
  const electron = await obtainElectron();
  if (!electron && !findChromium()) return null;
  const { appDir, main } = await buildHost({ shell: electron ? "electron" : "stand-in", clientDir });
  if (!electron)
    console.log("Windows are shown by the installed Chromium: there is no tray, and closing the window quits.");
  return {
    open({ serverOrigin, profileDir, seat }) {
      const env = { ...hostEnvironment(serverOrigin, profileDir), VELMO_DESKTOP_SEAT: seat };
      if (electron) return runOnElectron(electron, appDir, env);
      const { exited, stop } = runOnStandIn(main, env);
      return { exited: exited.then(() => {}), stop };
    },
  };
}

export function hostEnvironment(serverOrigin: string, profileDir: string): Record<string, string> {
  return {
    VELMO_DESKTOP_API_ORIGIN: serverOrigin,
    VELMO_DESKTOP_PUBLIC_APP_URL: serverOrigin,
    VELMO_DESKTOP_USER_DATA_DIR: profileDir,
  };
}

function runOnElectron(program: string, appDir: string, env: Record<string, string>): RunningDesktop {
  // Editors built on the same shell set this variable in their terminals, and it would turn the program into Node.js.
  const { ELECTRON_RUN_AS_NODE: _asNode, ...inherited } = process.env;
  const child = spawn(program, [appDir, ...(process.getuid?.() === 0 ? ["--no-sandbox"] : [])], {
    env: { ...inherited, ...env },
    stdio: ["ignore", "ignore", "inherit"],
  });
  const exited = new Promise<void>((resolve) => child.on("exit", () => resolve()));
  return {
    exited,
    async stop() {
      child.kill();
      const patience = setTimeout(() => child.kill("SIGKILL"), STOP_WAIT_MS);
      await exited;
      clearTimeout(patience);
    },
  };
}
