import { type ChildProcess, spawn } from "node:child_process";
import { RELAUNCH_EXIT_CODE } from "../platform/electron/mode.ts";
import { runOnStandIn } from "../platform/electron/runOnStandIn.ts";
import { RESTART_CODE_VARIABLE } from "../shared/desktop/hostFiles.ts";
import { buildHost } from "./buildHost.ts";
import { findChromium, LOOPBACK_CALLS } from "./chromium.ts";
import { electronEnvironment, electronSwitches, obtainElectron } from "./electronProgram.ts";

export interface Desktop {
  /** Starts the application for one person, in a profile folder of their own. Seat "1/2" is the left half of the screen. */
  open(person: { serverOrigin: string; profileDir: string; seat: string }): RunningDesktop;
}

export interface RunningDesktop {
  /** With the exit code, once it has ended for good: one that restarts itself goes on. */
  exited: Promise<number | null>;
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
      return electron ? runOnElectron(electron, appDir, env) : runOnStandIn(main, env);
    },
  };
}

export function hostEnvironment(serverOrigin: string, profileDir: string): Record<string, string> {
  return {
    VELMO_DESKTOP_API_ORIGIN: serverOrigin,
    VELMO_DESKTOP_PUBLIC_APP_URL: serverOrigin,
    VELMO_DESKTOP_USER_DATA_DIR: profileDir,
    VELMO_DESKTOP_REMOTE_CONTROL_TRIAL: "1",
  };
}

/** Settles when all have ended: true unless one of them failed, as each does on a display that does not answer. */
export async function closedByUser(windows: RunningDesktop[]): Promise<boolean> {
  return (await Promise.all(windows.map(({ exited }) => exited))).every((code) => code === 0);
}

export function runOnElectron(program: string, appDir: string, env: Record<string, string>): RunningDesktop {
  const { promise: exited, resolve } = Promise.withResolvers<number | null>();
  let stopping = false;
  let child = start();

  function start(): ChildProcess {
    const started = spawn(program, [appDir, LOOPBACK_CALLS, ...electronSwitches()], {
      env: { ...electronEnvironment(), ...env, [RESTART_CODE_VARIABLE]: String(RELAUNCH_EXIT_CODE) },
      stdio: ["ignore", "ignore", "inherit"],
    });
    started.on("error", (error) => {
      console.error(error.message);
      resolve(null);
    });
    return started.on("exit", (code) => {
      if (code === RELAUNCH_EXIT_CODE && !stopping) child = start();
      else resolve(code);
    });
  }

  return {
    exited,
    async stop() {
      stopping = true;
      child.kill();
      const patience = setTimeout(() => child.kill("SIGKILL"), STOP_WAIT_MS);
      await exited;
      clearTimeout(patience);
    },
  };
}
