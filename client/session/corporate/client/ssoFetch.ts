import { hearServerTime } from "../../../../shared/serverClock.ts";
import { isRecord } from "../../../../shared/untrusted.ts";
import { parseRetryAfter } from "../../../core/requests/retryAfter.ts";
import type { JsonRecord } from "../../../records/json.ts";
import { assertConnectionCurrent, type SsoConnection } from "./ssoConnection.ts";
import { rejectInvalidSsoReply, SsoError, SsoSessionUnavailableError } from "./ssoError.ts";

export interface SsoRequest {
  /** Makes it a POST. */
  body?: object;
  signal?: AbortSignal;
  /** "public" sends no cookies; "account" sends the context's token. */
  access?: "public" | "account";
  /** Chooses the words for a refusal. */
  kind?: "identities" | "phone-profile" | "phone" | "unlink";
}

const LONGEST_RETRY_WAIT_MS = 60_000;
const TIMEOUT_MS = 10_000;
const OUTAGE_WAIT_MS = 5000;
const MAX_REPLY_BYTES = 65_536;

/** Not `apiRequest`: sign-on also has to work during a recovery, and never renews a token or repeats a request. */
export async function ssoFetch(connection: SsoConnection, path: string, request: SsoRequest): Promise<JsonRecord> {
  if (request.signal?.aborted) throw cancelled();
  await assertConnectionCurrent(connection);
  const deadline = new AbortController();
  const timer = setTimeout(() => deadline.abort(), TIMEOUT_MS);
  const signal = request.signal ? AbortSignal.any([request.signal, deadline.signal]) : deadline.signal;
  try {
    const response = await fetch(connection.environment.base + path, { ...fetchOptions(connection, request), signal });
    hearServerTime(response);
    if (!response.ok) throw refusalOf(response, connection, request);
    const text = await readBoundedText(response);
    await assertConnectionCurrent(connection);
    signal.throwIfAborted();
    return parseReply(text);
  } catch (error) {
    if (request.signal?.aborted) throw cancelled();
    if (error instanceof SsoError) throw error;
    throw new SsoError("Не удалось связаться с сервером. Проверяем соединение…", OUTAGE_WAIT_MS);
  } finally {
    clearTimeout(timer);
    // Lets go of a body that was refused or not read to its end.
    deadline.abort();
  }
}

function cancelled(): DOMException {
  return new DOMException("Cancelled", "AbortError");
}

function fetchOptions({ environment, context }: SsoConnection, { body, access }: SsoRequest): RequestInit {
  const headers = new Headers({ Accept: "application/json" });
  if (body) headers.set("Content-Type", "application/json");
  if (access === "account" && context) headers.set("Authorization", `Bearer ${context.getAccessToken()}`);
  return {
    method: body ? "POST" : "GET",
    headers,
    body: JSON.stringify(body),
    redirect: "error",
    cache: "no-store",
    credentials: environment.desktop || access === "public" ? "omit" : "same-origin",
  };
}

async function readBoundedText({ headers, body }: Response): Promise<string> {
  const isJson = headers.get("Content-Type")?.toLowerCase().includes("application/json");
  if (!isJson || !body || Number(headers.get("Content-Length")) > MAX_REPLY_BYTES) rejectInvalidSsoReply();
  const reader = body.getReader();
  const decoder = new TextDecoder();
  let text = "";
  let size = 0;
  for (let chunk = await reader.read(); !chunk.done; chunk = await reader.read()) {
    size += chunk.value.byteLength;
    if (size > MAX_REPLY_BYTES) rejectInvalidSsoReply();
    text += decoder.decode(chunk.value, { stream: true });
  }
  return text + decoder.decode();
}

function parseReply(text: string): JsonRecord {
  try {
    const reply: unknown = JSON.parse(text);
    return isRecord(reply) ? reply : rejectInvalidSsoReply();
  } catch {
    return rejectInvalidSsoReply();
  }
}

function refusalOf({ status, headers }: Response, connection: SsoConnection, { kind }: SsoRequest): SsoError {
  if (status === 429) {
    const seconds = parseRetryAfter(headers.get("Retry-After")) || Infinity;
    return new SsoError("Слишком много попыток. Подождите немного.", Math.min(seconds * 1000, LONGEST_RETRY_WAIT_MS));
  }
  if (status >= 500)
    return new SsoError("Корпоративный вход временно недоступен. Проверяем соединение…", OUTAGE_WAIT_MS);
  if ((kind === "identities" || kind === "phone-profile") && (status === 401 || status === 403)) {
    return new SsoSessionUnavailableError("Сессия недоступна. Войдите в аккаунт заново оставшимся способом входа.");
  }
  return new SsoError(explainRefusal(status, connection, kind));
}

function explainRefusal(status: number, { purpose, context }: SsoConnection, kind: SsoRequest["kind"]): string {
  const denied = status === 401 || status === 403 || status === 409;
  if (kind === "phone") {
    return "Не удалось подтвердить привязку телефона. Проверьте код и срок запроса. Нужен вход в этот аккаунт не более пяти минут назад; QR не подходит. Сервер должен разрешать привязку и доставку SMS, а номер не должен принадлежать другому аккаунту.";
  }
  if (kind === "unlink" && denied) {
    return "Не удалось отключить корпоративный вход. Нужен другой доступный способ входа и вход в этот аккаунт не более пяти минут назад. QR не подходит. Обновите список; если повторный вход не помог, обратитесь к администратору.";
  }
  if (purpose === "reauthenticate" && denied) {
    return "Не удалось подтвердить корпоративный вход. Используйте ту же рабочую учётную запись, через которую открыта эта сессия. Если сессия отозвана, выйдите и войдите заново.";
  }
  if (context && status === 403) {
    return "Для привязки нужен вход в этот аккаунт по телефону, Authenticator или через компанию не более пяти минут назад. Вход по QR-коду не подходит. Если повторный вход не помог, обратитесь к администратору.";
  }
  if (status === 409) return "Запрос входа завершён или истёк. Начните заново.";
  return "Не удалось подтвердить корпоративный вход. Начните заново или обратитесь к администратору.";
}
