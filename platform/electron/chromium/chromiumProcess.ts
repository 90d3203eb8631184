import { spawn } from "node:child_process";
import type { Readable, Writable } from "node:stream";
import { chromiumArguments, findChromium } from "../../../scripts/chromium.ts";
import { connectDevTools, type DevTools, unlessGone } from "./devTools.ts";

export interface ChromiumProcess {
  devTools: DevTools;
  /** With the end of its error output if it failed, else with an empty text. */
  exited: Promise<string>;
  close(): Promise<void>;
}

const CLOSE_WAIT_MS = 5000;

/** Chromium also ends by itself when its pipe closes, so it outlives not even a host that was killed. */
export function startChromium(switches: string[]): ChromiumProcess {
  const child = spawn(program(), [...chromiumArguments(), "--remote-debugging-pipe", ...switches], {
    stdio: ["ignore", "ignore", "pipe", "pipe", "pipe"],
    // Ctrl+C is for the host, which ends Chromium in good order.
    detached: process.platform !== "win32",
  });
  const devTools = connectDevTools(child.stdio[3] as Writable, child.stdio[4] as Readable);
  let errorOutput = "";
  child.stderr?.on("data", (chunk) => (errorOutput = (errorOutput + chunk).slice(-2000)));
  const exited = new Promise<string>((resolve) => {
    child.on("error", (error) => resolve(error.message));
    child.on("exit", (code, signal) => resolve(code === 0 ? "" : `${errorOutput}\nEnded with ${code ?? signal}.`));
  });

  async function close(): Promise<void> {
    const patience = setTimeout(() => child.kill("SIGKILL"), CLOSE_WAIT_MS);
    devTools.send("Browser.close").catch(unlessGone);
    await exited;
    clearTimeout(patience);
  }
  return { devTools, exited, close };
}

/** A second start on a profile in use hands its command line to the first, and ends. */
export function passToRunningChromium(switches: string[]): void {
  spawn(program(), [...chromiumArguments(), ...switches], { stdio: "ignore" }).unref();
}

function program(): string {
  const path = findChromium();
  if (!path) throw new Error("No Chromium is installed. Install one, or name it in VELMO_CHROMIUM.");
  return path;
}
