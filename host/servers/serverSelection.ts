import type { Outcome, ServerRecord, ServerSelectionState } from "../../shared/desktop/bridge.ts";
import { asRecord } from "../../shared/untrusted.ts";
import { holdsPersonalSession, type Sender, trustedMainSender } from "../bridge/senderTrust.ts";
import type { HostState } from "../hostState.ts";
import { PasswordStoreLocked } from "../session/sessionStore.ts";
import { restart } from "../startup/restart.ts";
import { discoverServer } from "./discoverServer.ts";
import { parseStored, savePreferences } from "./preferences.ts";

export function listServers(host: HostState, event: Sender): ServerSelectionState {
  requireTrusted(host, event);
  return { ...host.profile.preferences, defaultOrigin: host.settings.BUILD_DEFAULT_API_ORIGIN };
}

export function probeServer(host: HostState, event: Sender, address: unknown): Promise<ServerRecord> {
  requireTrusted(host, event);
  return discoverServer(address, host.fetch, host);
}

/** Stores the choice and starts the application again, in that server's profile. Null selects the default server. */
export async function selectServer(host: HostState, event: Sender, requested: unknown): Promise<Outcome> {
  requireTrusted(host, event);
  requireSignedOut(host);
  const server = requested === null ? null : await confirm(host, parseStored(requested, host));
  // A sign-in may have finished while the server was being asked.
  requireSignedOut(host);

  savePreferences(host.profile.preferencesFile, host.profile.preferences, server);
  restart(host);
  return { ok: true };
}

async function confirm(host: HostState, shown: ServerRecord): Promise<ServerRecord> {
  const current = await discoverServer(shown.origin, host.fetch, host);
  if (current.instanceId !== shown.instanceId) throw new Error("Сервер изменился. Проверьте адрес заново.");
  return current;
}

function requireTrusted(host: HostState, event: Sender): void {
  if (!trustedMainSender(host, event)) throw new Error("Untrusted server request");
}

function requireSignedOut(host: HostState): void {
  if (!holdsPersonalSession(host) || host.desktopAuthToken || holdsSession(host)) {
    throw new Error("Сначала выйдите из текущего аккаунта.");
  }
}

/** A file that can't be read any more, as after a reset of the system's keys, signs nobody in. */
function holdsSession({ sessionStore }: HostState): boolean {
  try {
    return sessionStore.read() !== null;
  } catch (error) {
    // One that is only busy, or closed to us for a moment, may well hold somebody's session.
    if (error instanceof PasswordStoreLocked || asRecord(error).syscall) throw error;
    return false;
  }
}
