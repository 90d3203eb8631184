import { closeLocalApiBridgeServer, ensureLocalApiBridgeServer } from "../apiBridge/localApiBridge.ts";
import type { HostState } from "../hostState.ts";

/** From here on windows close instead of hiding. Safe to call twice. */
export function prepareToQuit(host: HostState): void {
  host.isQuitting = true;
  host.miniWindowLifecycle?.dispose();
  host.desktopLifecycleReporter?.markClean();
  closeLocalApiBridgeServer(host);
}

/** For an application that was about to quit and stays. */
export async function resume(host: HostState): Promise<void> {
  host.isQuitting = false;
  await ensureLocalApiBridgeServer(host);
}
