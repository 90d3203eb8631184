import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { createServer, type RequestListener } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { onTestFinished } from "vitest";
import type { ServerRecord } from "../../shared/desktop/bridge.ts";
import { createHostState, type HostFacts, type HostState } from "../hostState.ts";
import type { HostLog } from "../services/services.ts";
import { openProfile } from "../startup/profile.ts";
import { type Environment, resolveSettings } from "../startup/settings.ts";

export const SERVER: ServerRecord = {
  origin: "https://chat.example",
  instanceId: "0f8fad5b-d9cb-469f-a165-70867728950e",
  displayName: "Север",
  schemaVersion: 1,
  apiVersion: 1,
  methods: ["otp"],
  ssoPolicy: "optional",
  pushMode: "none",
};

/** What `SERVER` publishes about itself. */
export const DISCOVERY = {
  schema_version: 1,
  api_version: 1,
  instance_id: SERVER.instanceId,
  display_name: SERVER.displayName,
  auth: { methods: SERVER.methods, sso_policy: SERVER.ssoPolicy },
  push: { mode: SERVER.pushMode },
};

/** The host's state without any shell, for the rules that need none. */
export function createTestHost(env: Environment, facts: Partial<HostFacts> = {}): HostState {
  const folder = temporaryFolder();
  const settings = resolveSettings(env, {});
  return createHostState({
    platform: "linux",
    isPackaged: false,
    version: "1.2.3",
    appDir: folder,
    settings,
    profile: openProfile(settings, { appData: folder, userData: folder }, false),
    log: recordingLog(),
    fetch,
    sessionStore: { read: () => null, write() {} },
    rendererAssetFilenames: [],
    ...facts,
  });
}

export function recordingLog(): HostLog & { lines: string[] } {
  const lines: string[] = [];
  const writer = (level: string) => (line: string, details?: object) =>
    void lines.push(`${level} ${line} ${JSON.stringify(details)}`);
  return { lines, info: writer("info"), warn: writer("warn"), error: writer("error") };
}

export function temporaryFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), "velmo-host-"));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  return folder;
}

/** A real server on the loopback address, for the length of the test. */
export async function serve(listener?: RequestListener) {
  const server = createServer(listener);
  await once(server.listen(0, "127.0.0.1"), "listening");
  onTestFinished(() => void server.close().closeAllConnections());
  return { server, origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}` };
}
