import { readStored, storedKeys, writeStored } from "../../core/storage/webStorage.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { untoldImportKey } from "./untoldImports.ts";

export type ImportStep = "import" | "rollback";

/** `follow` ends when the user has heard, or is about to hear. If the page is left before, a later start follows. */
export function keepUntilTold(app: AppRuntime, id: string, step: ImportStep, follow: () => Promise<void>) {
  const key = untoldImportKey(app, id);
  writeStored(key, step);
  return locked(key, () => followAndForget(app, key, follow));
}

/** By job. */
export function untoldImports(app: AppRuntime): Map<string, ImportStep> {
  const prefix = untoldImportKey(app);
  return new Map(
    storedKeys(prefix).map((key) => [key.slice(prefix.length), readStored(key) === "rollback" ? "rollback" : "import"]),
  );
}

/** Leaves to another tab what that one follows. */
export function followAgain(app: AppRuntime, id: string, follow: () => Promise<void>): Promise<void> {
  const key = untoldImportKey(app, id);
  return locked(key, async (isFree) => {
    if (isFree && readStored(key)) await followAndForget(app, key, follow);
  });
}

async function followAndForget(app: AppRuntime, key: string, follow: () => Promise<void>): Promise<void> {
  const signal = app.account?.signal;
  try {
    await follow();
  } finally {
    if (!signal?.aborted) writeStored(key, null);
  }
}

async function locked(key: string, work: (isFree: boolean) => Promise<void>): Promise<void> {
  await (navigator.locks
    ? navigator.locks.request(key, { ifAvailable: true }, (lock) => work(lock !== null))
    : work(true));
}
