import type { ServerRecord } from "../../shared/desktop/bridge.ts";
import { DISCOVERY_PATH, parseDiscovery, ServerConnectionError } from "../../shared/servers/discovery.ts";
import { messageOf } from "../../shared/untrusted.ts";
import type { HostFetch } from "../hostState.ts";
import { type BuildPolicy, normalizeOrigin } from "./serverAddress.ts";

const DISCOVERY_TIMEOUT_MS = 10_000;
const MAX_DOCUMENT_BYTES = 65_536;

/** Asks the server at an address who it is. Every failure has a message for the user. */
export async function discoverServer(address: unknown, fetch: HostFetch, policy: BuildPolicy): Promise<ServerRecord> {
  const origin = normalizeOrigin(address, policy);
  const url = origin + DISCOVERY_PATH;
  const exchange = new AbortController();
  const timer = setTimeout(() => exchange.abort(), DISCOVERY_TIMEOUT_MS);
  try {
    const response = await fetch(url, {
      headers: { Accept: "application/json" },
      credentials: "omit",
      redirect: "error",
      // A cached document would hide that another instance now answers at this address.
      cache: "no-store",
      signal: exchange.signal,
    });
    checkReply(response, url);
    return parseDiscovery(origin, await readDocument(response));
  } catch (error) {
    throw explain(error, exchange.signal.aborted);
  } finally {
    clearTimeout(timer);
    // Lets go of a body that was refused unread.
    exchange.abort();
  }
}

function checkReply({ redirected, url, status, ok, headers }: Response, requestedUrl: string): void {
  // The shell's network stack leaves `url` empty.
  if (redirected || (url && url !== requestedUrl)) throw incompatible();
  if (status === 429) throw unavailable("Слишком много проверок сервера. Подождите немного и повторите попытку.");
  if (status === 408 || status >= 500) throw unavailable("Сервер временно недоступен. Повторите попытку позже.");
  if (status === 401 || status === 403) {
    throw unavailable(
      "Сервер запретил проверку подключения. Проверьте доступ к сети или VPN и уточните адрес у администратора.",
    );
  }
  const isJson = headers.get("content-type")?.toLowerCase().includes("application/json");
  if (!ok || !isJson || Number(headers.get("content-length")) > MAX_DOCUMENT_BYTES) throw incompatible();
}

export async function readDocument(response: Response): Promise<unknown> {
  const chunks: Uint8Array[] = [];
  let size = 0;
  for await (const chunk of response.body ?? []) {
    size += chunk.byteLength;
    if (size > MAX_DOCUMENT_BYTES) throw incompatible();
    chunks.push(chunk);
  }
  try {
    return JSON.parse(new TextDecoder().decode(Buffer.concat(chunks)));
  } catch {
    throw incompatible();
  }
}

function explain(error: unknown, timedOut: boolean): ServerConnectionError {
  if (error instanceof ServerConnectionError) return error;
  if (timedOut) {
    return new ServerConnectionError(
      "server_timeout",
      "Сервер не ответил вовремя. Проверьте подключение к сети или VPN и повторите попытку.",
    );
  }
  if (/^net::ERR_(CERT|SSL)_[A-Z_]+$/.test(messageOf(error))) {
    return new ServerConnectionError(
      "server_tls",
      "Не удалось установить защищённое HTTPS-соединение. Уточните адрес и сертификат сервера у администратора.",
    );
  }
  return unavailable("Не удалось проверить сервер. Проверьте адрес, HTTPS-сертификат и подключение к сети или VPN.");
}

function incompatible(): ServerConnectionError {
  return new ServerConnectionError("server_incompatible", "По этому адресу не найден совместимый сервер Velmo.");
}

function unavailable(message: string): ServerConnectionError {
  return new ServerConnectionError("server_unavailable", message);
}
