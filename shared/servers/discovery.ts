import type { ServerRecord } from "../desktop/bridge.ts";
import { asRecord, isLowerCaseUuid, isOneOf } from "../untrusted.ts";

export const DISCOVERY_PATH = "/.well-known/velmo";

export type ServerConnectionErrorCode = "server_incompatible" | "server_unavailable" | "server_timeout" | "server_tls";

/** Its message is shown to the user as it stands. */
export class ServerConnectionError extends Error {
  override readonly name = "ServerConnectionError";
  readonly code: ServerConnectionErrorCode;

  constructor(code: ServerConnectionErrorCode, message: string) {
    super(message);
    this.code = code;
  }
}

/** Checks the document that a server publishes about itself. */
export function parseDiscovery(origin: string, document: unknown): ServerRecord {
  const { schema_version, api_version, instance_id, display_name, auth, push } = asRecord(document);
  const { methods, sso_policy } = asRecord(auth);
  const { mode } = asRecord(push);
  const compatible =
    schema_version === 1 &&
    api_version === 1 &&
    isInstanceId(instance_id) &&
    isDisplayName(display_name) &&
    isMethodList(methods) &&
    isOneOf(["optional", "required"], sso_policy) &&
    isOneOf(["none", "direct", "relay"], mode);
  if (!compatible) {
    throw new ServerConnectionError("server_incompatible", "Сервер не поддерживает совместимый протокол Velmo.");
  }
  return {
    origin,
    instanceId: instance_id,
    displayName: display_name.trim(),
    schemaVersion: 1,
    apiVersion: 1,
    methods: [...new Set(methods)],
    ssoPolicy: sso_policy,
    pushMode: mode,
  };
}

function isInstanceId(value: unknown): value is string {
  return isLowerCaseUuid(value) && /[^0-]/.test(value);
}

function isDisplayName(value: unknown): value is string {
  return typeof value === "string" && value.length <= 128 && value.trim() !== "";
}

function isMethodList(value: unknown): value is string[] {
  return (
    Array.isArray(value) && value.length <= 16 && value.every((name) => typeof name === "string" && name.length < 64)
  );
}
