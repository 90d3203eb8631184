import type { ServerRecord } from "../../../../shared/desktop/bridge.ts";
import { DISCOVERY_PATH, parseDiscovery } from "../../../../shared/servers/discovery.ts";
import { asRecord } from "../../../../shared/untrusted.ts";
import type { JsonRecord } from "../../../records/json.ts";
import type { SsoConnection } from "./ssoConnection.ts";
import { rejectInvalidSsoReply } from "./ssoError.ts";
import { ssoFetch } from "./ssoFetch.ts";

export interface SsoProvider {
  id: string;
  display_name: string;
}

export interface SsoDiscovery {
  /** The server lets people in through corporate sign-on only. */
  required: boolean;
  instance: string;
  phoneEnabled: boolean;
  providers: SsoProvider[];
}

/** Reads the discovery again. Fails with these words when another installation answers than at the client's creation. */
export type Rediscover = (signal: AbortSignal, changedText: string) => Promise<SsoDiscovery>;

const MAX_PROVIDERS = 16;

export async function readSsoDiscovery(connection: SsoConnection, signal: AbortSignal): Promise<SsoDiscovery> {
  const { origin, instance } = connection.environment;
  const document = await ssoFetch(connection, DISCOVERY_PATH, { signal, access: "public" });
  const { instanceId, methods, ssoPolicy } = parseDocument(origin, document);
  if ((instance && instanceId !== instance) || !methods.includes("oidc")) rejectInvalidSsoReply();
  const { phone_attachment: attachment, providers } = asRecord(document.auth);
  return {
    required: ssoPolicy === "required",
    instance: instanceId,
    phoneEnabled:
      typeof attachment === "boolean" ? attachment : ssoPolicy === "optional" && methods.includes("phone_otp"),
    providers: parseSsoProviders(providers),
  };
}

export function isProviderId(value: unknown): value is string {
  return typeof value === "string" && /^[a-z][a-z\d_-]{0,63}$/.test(value);
}

function parseSsoProviders(list: unknown): SsoProvider[] {
  if (!Array.isArray(list) || list.length === 0 || list.length > MAX_PROVIDERS) rejectInvalidSsoReply();
  const providers = list.map(asRecord).map(({ id, display_name: name }) => {
    const isName = typeof name === "string" && name.trim() !== "" && /^[^\x00-\x1f\x7f]{1,128}$/.test(name);
    return isProviderId(id) && isName ? { id, display_name: name.trim() } : rejectInvalidSsoReply();
  });
  return withoutRepeats(providers);
}

/** The ids that the server suggests, provided that it speaks of the very providers that are known. */
export function validateProviderHints(reply: JsonRecord, known: SsoProvider[]): string[] {
  if (parseHints(reply.providers, known).length !== known.length) rejectInvalidSsoReply();
  return parseHints(reply.suggested_providers, known).map(({ id }) => id);
}

export function withoutRepeats<Entry extends { id: string }>(entries: Entry[]): Entry[] {
  return new Set(entries.map(({ id }) => id)).size === entries.length ? entries : rejectInvalidSsoReply();
}

function parseHints(list: unknown, known: SsoProvider[]): SsoProvider[] {
  if (!Array.isArray(list)) rejectInvalidSsoReply();
  const find = (hint: JsonRecord) =>
    known.find(({ id, display_name }) => id === hint.id && display_name === hint.display_name);
  return withoutRepeats(list.map((hint) => find(asRecord(hint)) ?? rejectInvalidSsoReply()));
}

function parseDocument(origin: string, document: unknown): ServerRecord {
  try {
    return parseDiscovery(origin, document);
  } catch {
    return rejectInvalidSsoReply();
  }
}
