import type { ServerRecord } from "../../shared/desktop/bridge.ts";
import { parseDiscovery } from "../../shared/servers/discovery.ts";
import type { HostState } from "../hostState.ts";
import { discoverServer, readDocument } from "./discoverServer.ts";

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

/**
 * A run may last for weeks. When the page asks what the server offers now, the host goes by the same answer: otherwise
 * the sign-in screen would offer what is then refused.
 */
export async function followDiscovery({ profile }: HostState, reply: Response): Promise<void> {
  const { selectedServer: selected, preferences } = profile;
  if (!selected) return;
  try {
    const current = parseDiscovery(selected.origin, await readDocument(reply));
    if (current.instanceId === selected.instanceId) preferences.active = current;
  } catch {
    // The page itself reports a document that is no good.
  }
}

async function verify(host: HostState, selected: ServerRecord): Promise<void> {
  const current = await discoverServer(selected.origin, host.fetch, host);
  if (current.instanceId !== selected.instanceId) {
    throw new Error("Server identity changed; sign out and select the server again");
  }
  // Its ways to sign in may have changed since it was selected.
  host.profile.preferences.active = current;
}
