/*
 * Hands an address to the platform's opener program, or under test only records it. Platforms
 * without an entry in the table use `xdg-open`.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { underTest } from "../mode.ts";
import { records } from "./records.ts";

/** None of them passes the address through a command interpreter. */
const OPENERS: Partial<Record<NodeJS.Platform, [program: string, ...switches: string[]]>> = {
  darwin: ["open"],
  win32: ["rundll32", "url.dll,FileProtocolHandler"],
};

export const shell = {
  async openExternal(url: string): Promise<void> {
    if (underTest) return void records.openedLinks.push(url);
    const [program, ...switches] = OPENERS[process.platform] ?? ["xdg-open"];
    const opener = spawn(program, [...switches, url], { detached: true, stdio: "ignore" });
    opener.unref();
    // A program that cannot be started emits "error", which `once` turns into a rejection. How the
    // program ends is not awaited.
    await once(opener, "spawn");
  },
};
