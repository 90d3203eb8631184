import type { ServerRecord } from "../../../shared/desktop/bridge.ts";
import { parseDiscovery as parseDocument, ServerConnectionError } from "../../../shared/servers/discovery.ts";
import { asRecord } from "../../../shared/untrusted.ts";

export interface DiscoveredServer extends ServerRecord {
  /** These two are present only when pushes go through a relay. */
  relayId?: string;
  relayEnrolled?: boolean;
}

/** The host's check of the document, plus what only the sign-in screens need. */
export function parseServerDiscovery(origin: string, document: unknown): DiscoveredServer {
  const server = parseForUser(origin, document);
  if (server.pushMode !== "relay") return server;
  const { relay_id: relayId, enrolled } = asRecord(asRecord(document).push);
  return {
    ...server,
    relayId: typeof relayId === "string" && relayId.length <= 64 ? relayId : undefined,
    relayEnrolled: enrolled === true,
  };
}

function parseForUser(origin: string, document: unknown): ServerRecord {
  try {
    return parseDocument(origin, document);
  } catch {
    throw new ServerConnectionError(
      "server_incompatible",
      "Сервер не поддерживает совместимый протокол Velmo. Обратитесь к администратору.",
    );
  }
}
