import { type ChildProcess, fork } from "node:child_process";
import { RELAUNCH_EXIT_CODE } from "./mode.ts";

export interface StandInHost {
  /** With the exit code, once the host has ended for good: one that restarts itself goes on. */
  exited: Promise<number | null>;
  stop(): Promise<void>;
  process(): ChildProcess;
}

const STOP_WAIT_MS = 15_000;

/** Runs a host that was built for the stand-in. It ends with this process at the latest. */
export function runOnStandIn(main: string, env: Record<string, string>, argv: string[] = []): StandInHost {
  const { promise: exited, resolve } = Promise.withResolvers<number | null>();
  let stopping = false;
  let child = start();

  function start(): ChildProcess {
    const started = fork(main, argv, { env: { ...process.env, ...env }, execArgv: [], serialization: "advanced" });
    return started.on("exit", (code) => {
      if (code === RELAUNCH_EXIT_CODE && !stopping) child = start();
      else resolve(code);
    });
  }

  async function stop(): Promise<void> {
    stopping = true;
    // Not a signal: on Windows that would end the host without a word.
    if (child.connected) child.disconnect();
    const patience = setTimeout(() => child.kill("SIGKILL"), STOP_WAIT_MS);
    await exited;
    clearTimeout(patience);
  }
  return { exited, stop, process: () => child };
}
