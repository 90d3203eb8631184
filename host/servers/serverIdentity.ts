import type { ServerRecord } from "../../shared/desktop/bridge.ts";
import type { HostState } from "../hostState.ts";
import { discoverServer } from "./discoverServer.ts";

/**
 * Comes before every call to the server: a token must not go to another instance that took over the address.
 * Callers share one check. A success holds for the run; a failure is forgotten.
 */
export async function ensureDesktopServerIdentity(host: HostState): Promise<void> {
  if (host.serverSwitchInProgress) throw new Error("Server change in progress");
  const server = host.profile.selectedServer;
  if (!server) return;
  host.verifiedServerIdentity ??= verify(host, server).catch((error: unknown) => {
    host.verifiedServerIdentity = null;
    throw error;
  });
  await host.verifiedServerIdentity;
}

async function verify(host: HostState, selected: ServerRecord): Promise<void> {
  const current = await discoverServer(selected.origin, host.fetch, host);
  if (current.instanceId !== selected.instanceId) {
    throw new Error("Server identity changed; sign out and select the server again");
  }
  // Its ways to sign in may have changed since it was selected.
  host.profile.preferences.active = current;
}
