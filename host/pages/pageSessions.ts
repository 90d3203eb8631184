import { type Session, session } from "electron";
import { messageOf } from "../../shared/untrusted.ts";
import { MINI_WINDOW_PARTITION } from "../calls/miniWindowLifecycle.ts";
import type { HostState } from "../hostState.ts";

export function pageSessions(): Session[] {
  return [session.defaultSession, session.fromPartition(MINI_WINDOW_PARTITION)];
}

/** For a computer that passes into other hands. The storage goes last, since an open page still writes to it. */
export async function clearPageData(): Promise<void> {
  const sessions = pageSessions();
  await Promise.all(sessions.map((pageSession) => pageSession.clearCache()));
  await Promise.all(sessions.map((pageSession) => pageSession.clearStorageData()));
}

/** Pictures are cached under addresses that name no person, so the next one would get them without the right to. */
export function clearPageCaches(host: HostState): void {
  Promise.all(pageSessions().map((pageSession) => pageSession.clearCache())).catch((error: unknown) => {
    host.log.warn("[desktop] failed to clear the pages' cache", { error: messageOf(error) });
  });
}
