import { createHash } from "node:crypto";
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { ServerRecord } from "../../shared/desktop/bridge.ts";
import { parseDiscovery } from "../../shared/servers/discovery.ts";
import { asList, asRecord } from "../../shared/untrusted.ts";
import { atomicWrite } from "../files/atomicWrite.ts";
import { type BuildPolicy, normalizeOrigin } from "./serverAddress.ts";

const MAX_REMEMBERED = 10;

export interface ServerPreferences {
  /** Null stands for the build's default server. */
  active: ServerRecord | null;
  /** The most recently selected first. */
  remembered: ServerRecord[];
}

/** Throws on a damaged file. */
export function loadPreferences(file: string, policy: BuildPolicy): ServerPreferences {
  if (!existsSync(file)) return { active: null, remembered: [] };
  const { active, remembered } = asRecord(JSON.parse(readFileSync(file, "utf8")));
  return {
    active: active === null ? null : parseStored(active, policy),
    remembered: asList(remembered)
      .slice(0, MAX_REMEMBERED)
      .map((server) => parseStored(server, policy)),
  };
}

export function savePreferences(file: string, previous: ServerPreferences, active: ServerRecord | null): void {
  const others = previous.remembered.filter(({ origin }) => origin !== active?.origin);
  const remembered = active ? [active, ...others].slice(0, MAX_REMEMBERED) : others;
  atomicWrite(file, JSON.stringify({ active, remembered }));
}

/** A record from the disk or from a page has to pass the same checks as a server's own document. */
export function parseStored(value: unknown, policy: BuildPolicy): ServerRecord {
  const record = asRecord(value);
  return parseDiscovery(normalizeOrigin(record.origin, policy), {
    schema_version: record.schemaVersion,
    api_version: record.apiVersion,
    instance_id: record.instanceId,
    display_name: record.displayName,
    auth: { methods: record.methods, sso_policy: record.ssoPolicy },
    push: { mode: record.pushMode },
  });
}

/** A new instance at an old address gets a new folder, and so none of the old one's data. */
export function profilePath(root: string, server: ServerRecord | null): string {
  if (!server) return root;
  return join(root, "servers", createHash("sha256").update(`${server.origin}\n${server.instanceId}`).digest("hex"));
}
