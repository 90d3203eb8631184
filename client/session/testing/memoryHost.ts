/*
 * Keeps a session, a token and a server list in plain fields and offers a partial desktop bridge
 * over them. Tests set the fields directly, and the bridge reads them at each call.
 */
import type { DesktopBridge, ServerSelectionState } from "../../../shared/desktop/bridge.ts";
import type { AuthSession } from "../../records/session.ts";

export const KEYRING_LOCKED = "Системное хранилище заблокировано.";

/** The host's side of signing in, in memory, with a switch for each refusal. */
export function createMemoryHost() {
  const host = {
    session: null as AuthSession | null,
    token: "",
    servers: { active: null, defaultOrigin: "https://velmo.example", remembered: [] } as ServerSelectionState,
    refusesRead: false,
    refusesWrite: false,
    refusesToken: false,
  };
  const bridge: Partial<DesktopBridge> = {
    // Cloned on the way out and on the way in, so code that changes its own session object cannot
    // alter the stored one.
    readSession: () => (host.refusesRead ? { error: KEYRING_LOCKED } : { value: structuredClone(host.session) }),
    writeSession(value) {
      if (host.refusesWrite) return { error: KEYRING_LOCKED };
      host.session = structuredClone(value);
      return { ok: true };
    },
    async setAuthToken(token) {
      if (!host.refusesToken) host.token = token;
      return { ok: !host.refusesToken };
    },
    getServers: async () => host.servers,
  };
  // `Object.assign` returns `host` itself, so a switch flipped on the result reaches the bridge.
  return Object.assign(host, { bridge });
}
