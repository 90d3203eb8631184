import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentUserId } from "../../session/login.ts";

/**
 * Where the device keeps a step that runs on the server until this user has heard its end; without an id, the beginning
 * of all such keys. They stay over a sign-out, for whoever comes back.
 */
export function untoldImportKey(app: AppRuntime, id = ""): string {
  return `velmo.untold-imports.v1:${encodeURIComponent(currentUserId(app))}:${id}`;
}
