import { readStored, storedKeys, writeStored } from "../../core/storage/webStorage.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentUserId } from "../../session/login.ts";

export type ImportStep = "import" | "rollback";

/** By job, the steps that run on the server and whose end this user has not heard yet. They stay over a sign-out. */
export function untoldImports(app: AppRuntime): Map<string, ImportStep> {
  const prefix = keyOf(app, "");
  return new Map(
    storedKeys(prefix).map((key) => [key.slice(prefix.length), readStored(key) === "rollback" ? "rollback" : "import"]),
  );
}

/** `follow` ends when the user has heard, or is about to hear. If the page is left before, a later start follows. */
export async function keepUntilTold(app: AppRuntime, id: string, step: ImportStep, follow: () => Promise<void>) {
  const key = keyOf(app, id);
  const signal = app.account?.signal;
  writeStored(key, step);
  try {
    await follow();
  } finally {
    if (!signal?.aborted) writeStored(key, null);
  }
}

function keyOf(app: AppRuntime, id: string): string {
  return `velmo.untold-imports.v1:${encodeURIComponent(currentUserId(app))}:${id}`;
}
