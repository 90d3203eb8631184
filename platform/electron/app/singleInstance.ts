// The lock is a file with the holder's process id. A later start leaves its command line in a folder beside it.
import { existsSync, readdirSync, readFileSync, renameSync, rmSync, watch, writeFileSync } from "node:fs";
import { join } from "node:path";
import { standInFolder } from "./paths.ts";

const HANDOVER_WAIT_MS = 10_000;

export function requestLock(onSecondInstance: (argv: string[]) => void): boolean {
  const lock = join(standInFolder(), "lock");
  const inbox = standInFolder("inbox");
  if (!createLock(lock)) {
    if (handOver(lock, inbox)) return false;
    writeFileSync(lock, String(process.pid));
  }
  const readInbox = () => takeNotes(inbox).forEach(onSecondInstance);
  watch(inbox, readInbox).unref();
  setImmediate(readInbox);
  process.on("exit", () => rmSync(lock, { force: true }));
  return true;
}

function createLock(lock: string): boolean {
  try {
    writeFileSync(lock, String(process.pid), { flag: "wx" });
    return true;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "EEXIST") return false;
    throw error;
  }
}

/** False when nobody takes the note: the holder has ended, or its id now belongs to another program. */
function handOver(lock: string, inbox: string): boolean {
  const note = join(inbox, `${process.pid}.json`);
  writeFileSync(`${note}.part`, JSON.stringify(process.argv));
  renameSync(`${note}.part`, note);
  const deadline = Date.now() + HANDOVER_WAIT_MS;
  while (existsSync(note) && isHeld(lock) && Date.now() < deadline) {
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 20);
  }
  const taken = !existsSync(note);
  rmSync(note, { force: true });
  return taken;
}

function isHeld(lock: string): boolean {
  try {
    return process.kill(Number(readFileSync(lock, "utf8")), 0);
  } catch {
    return false;
  }
}

function takeNotes(inbox: string): string[][] {
  const notes = readdirSync(inbox).filter((name) => name.endsWith(".json"));
  return notes.map((name) => {
    const argv: string[] = JSON.parse(readFileSync(join(inbox, name), "utf8"));
    rmSync(join(inbox, name));
    return argv;
  });
}
