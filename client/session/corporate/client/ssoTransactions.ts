import { isServerTimeKnown, serverNow } from "../../../../shared/serverClock.ts";
import { asText, isLowerCaseUuid, isOneOf } from "../../../../shared/untrusted.ts";
import type { JsonRecord } from "../../../records/json.ts";
import { isSecureAddress, readHandshakeLink } from "../../handshake/handshakeAddresses.ts";
import { createProofKey, isHandshakeSecret, type ProofKey } from "../../handshake/proofKey.ts";
import { describeDevice } from "../../record/deviceId.ts";
import { SERVER_CHANGED, type SsoConnection } from "./ssoConnection.ts";
import type { Rediscover } from "./ssoDiscovery.ts";
import { rejectInvalidSsoReply, SsoError } from "./ssoError.ts";
import { ssoFetch } from "./ssoFetch.ts";

export interface SsoTransaction {
  id: string;
  authorization_url: string;
  expires_at: string;
  /** Proves that the transaction is this client's. */
  verifier: string;
}

export type SsoTransactionStatus = (typeof STATUSES)[number];

export type SsoStatusReply =
  | { status: "completed"; completion_reference: string }
  | { status: Exclude<SsoTransactionStatus, "completed"> };

export interface SsoTransactions<Result> {
  start(providerId: string, challenge: string, signal: AbortSignal): Promise<Omit<SsoTransaction, "verifier">>;
  status(id: string, verifier: string, signal: AbortSignal): Promise<SsoStatusReply>;
  exchange(id: string, verifier: string, reference: string, signal: AbortSignal): Promise<Result>;
  /** Never fails. */
  cancel(id: string, verifier: string): Promise<void>;
}

const STATUSES = ["pending", "completed", "consumed", "cancelled", "expired", "failed"] as const;
const PATH = "/v1/auth/sso/transactions";
const LONGEST_LIFE_MS = 660_000;
const METHODS_CHANGED = "Способы входа изменились. Обновите страницу и начните заново.";

export function createSsoTransactions<Result>(
  connection: SsoConnection,
  rediscover: Rediscover,
  accept: (reply: JsonRecord) => Result,
): SsoTransactions<Result> {
  const { purpose, context, environment } = connection;
  return {
    async start(providerId, challenge, signal) {
      const { providers } = await rediscover(signal, METHODS_CHANGED);
      if (!providers.some(({ id }) => id === providerId)) throw new SsoError(METHODS_CHANGED);
      const { deviceId, platform } = await describeDevice();
      if (purpose === "reauthenticate" && deviceId !== context?.deviceId) rejectInvalidSsoReply();
      const body = {
        provider_id: providerId,
        purpose,
        client_challenge: challenge,
        device_id: deviceId,
        platform,
        return_kind: environment.desktop ? "desktop" : "web",
      };
      const reply = await ssoFetch(connection, PATH, { body, signal, access: "account" });
      return {
        id: isLowerCaseUuid(reply.id) ? reply.id : rejectInvalidSsoReply(),
        authorization_url: validateAuthorizationUrl(reply.authorization_url, environment.origin),
        expires_at: validateSsoExpiry(reply.expires_at),
      };
    },

    async status(id, verifier, signal) {
      const reply = await ssoFetch(connection, pathOf(id, "status"), { body: { verifier }, signal });
      const { status, completion_reference } = reply;
      if (reply.id !== id || !isOneOf(STATUSES, status) || !isTime(reply.expires_at)) rejectInvalidSsoReply();
      if (status !== "completed") return { status };
      return isHandshakeSecret(completion_reference) ? { status, completion_reference } : rejectInvalidSsoReply();
    },

    async exchange(id, verifier, reference, signal) {
      if (!isHandshakeSecret(reference)) rejectInvalidSsoReply();
      await rediscover(signal, SERVER_CHANGED);
      const body = { verifier, completion_reference: reference, purpose };
      return accept(await ssoFetch(connection, pathOf(id, "exchange"), { body, signal }));
    },

    async cancel(id, verifier) {
      try {
        // Without the context, whose check fails as soon as its screen has gone: that is when most cancels are sent.
        await ssoFetch({ environment, purpose }, pathOf(id, "cancel"), { body: { verifier } });
      } catch {
        // The transaction runs out by itself.
      }
    },
  };
}

export async function createPkcePair(): Promise<ProofKey> {
  const key = await createProofKey();
  if (!key) throw new SsoError("Для корпоративного входа нужен безопасный контекст HTTPS.");
  return key;
}

/** Anyone can raise such a link, so it only wakes the poll: the reference in it is never used. */
export function isSsoDeepLink(address: unknown, transactionId: string): boolean {
  if (typeof address !== "string" || address.length > 1024 || !isLowerCaseUuid(transactionId)) return false;
  const link = readHandshakeLink(address, "auth/sso", ["transaction_id", "completion_reference"]);
  return link?.transaction_id === transactionId && isHandshakeSecret(link.completion_reference);
}

export function validateSsoExpiry(value: unknown): string {
  const life = Date.parse(asText(value)) - serverNow();
  return life > 0 && (life <= LONGEST_LIFE_MS || !isServerTimeKnown()) ? asText(value) : rejectInvalidSsoReply();
}

export function isTime(value: unknown): value is string {
  return !Number.isNaN(Date.parse(asText(value)));
}

function pathOf(id: string, operation: string): string {
  return isLowerCaseUuid(id) ? `${PATH}/${id}/${operation}` : rejectInvalidSsoReply();
}

/** Only a server on this machine may send the user to a plain address on it. */
function validateAuthorizationUrl(value: unknown, serverOrigin: string): string {
  const url = typeof value === "string" && value.length <= 8192 ? URL.parse(value) : null;
  if (!url || url.username || url.password || url.hash || !isSecureAddress(url)) rejectInvalidSsoReply();
  return url.protocol === "https:" || serverOrigin.startsWith("http:") ? url.href : rejectInvalidSsoReply();
}
