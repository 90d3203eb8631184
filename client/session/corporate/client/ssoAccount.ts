import { asRecord, asText, isInteger, isLowerCaseUuid } from "../../../../shared/untrusted.ts";
import type { JsonRecord } from "../../../records/json.ts";
import type { SsoConnection } from "./ssoConnection.ts";
import { isProviderId, type Rediscover, withoutRepeats } from "./ssoDiscovery.ts";
import { rejectInvalidSsoReply, SsoError } from "./ssoError.ts";
import { ssoFetch, type SsoRequest } from "./ssoFetch.ts";
import { isTime, validateSsoExpiry } from "./ssoTransactions.ts";

export interface SsoIdentity {
  id: string;
  provider_id: string;
  unlinked_at?: string;
}

export interface SsoPhoneState {
  user_id: string;
  has_phone: boolean;
  phone_last4: string;
}

/** A number that waits for its code. */
export interface SsoPhoneLink {
  id: string;
  expires_at: string;
}

/** What the settings do with the ways into an account. */
export interface SsoAccount {
  identities(signal: AbortSignal): Promise<SsoIdentity[]>;
  unlink(identityId: string, signal: AbortSignal): Promise<void>;
  phoneState(userId: string, signal: AbortSignal): Promise<SsoPhoneState>;
  startPhone(phone: string, signal: AbortSignal): Promise<SsoPhoneLink>;
  confirmPhone(linkId: string, code: string, signal: AbortSignal): Promise<void>;
}

const MAX_IDENTITIES = 100;

export function createSsoAccount(connection: SsoConnection, rediscover: Rediscover): SsoAccount {
  async function ask(kind: SsoRequest["kind"], path: string, signal: AbortSignal, body?: object) {
    if (!connection.context) rejectInvalidSsoReply();
    const { phoneEnabled } = await rediscover(signal, "Сервер изменён. Откройте настройки заново.");
    if (kind === "phone" && !phoneEnabled) throw new SsoError("Привязка телефона отключена на этом сервере.");
    return ssoFetch(connection, path, { body, signal, access: "account", kind });
  }

  return {
    async identities(signal) {
      const { identities } = await ask("identities", "/v1/auth/identities", signal);
      if (!Array.isArray(identities) || identities.length > MAX_IDENTITIES) rejectInvalidSsoReply();
      return withoutRepeats(identities.map(parseIdentity));
    },

    async unlink(identityId, signal) {
      if (!isLowerCaseUuid(identityId)) rejectInvalidSsoReply();
      const reply = await ask("unlink", `/v1/auth/identities/${identityId}/unlink`, signal, {});
      if (!isInteger(reply.revoked_sessions) || reply.revoked_sessions < 0 || carriesTokens(reply))
        rejectInvalidSsoReply();
    },

    async phoneState(userId, signal) {
      if (!isLowerCaseUuid(userId)) rejectInvalidSsoReply();
      const { id, has_phone, phone_last4 } = asRecord((await ask("phone-profile", "/v1/profile/me", signal)).user);
      const digitsFit = has_phone ? /^\d{4}$/.test(asText(phone_last4)) : phone_last4 === "";
      if (id !== userId || typeof has_phone !== "boolean" || !digitsFit) rejectInvalidSsoReply();
      return { user_id: userId, has_phone, phone_last4: asText(phone_last4) };
    },

    async startPhone(phone, signal) {
      assertAttachablePhone(phone);
      const reply = await ask("phone", "/v1/auth/identities/phone/start", signal, { phone_e164: phone });
      if (!isLowerCaseUuid(reply.id) || carriesSecrets(reply)) rejectInvalidSsoReply();
      return { id: reply.id, expires_at: validateSsoExpiry(reply.expires_at) };
    },

    async confirmPhone(id, code, signal) {
      if (!isLowerCaseUuid(id) || !isPhoneCode(code)) rejectInvalidSsoReply();
      const reply = await ask("phone", "/v1/auth/identities/phone/confirm", signal, { id, code });
      if (reply.ok !== true || carriesSecrets(reply)) rejectInvalidSsoReply();
    },
  };
}

export function assertAttachablePhone(phone: string): void {
  if (/^\+[1-9]\d{7,14}$/.test(phone)) return;
  throw new SsoError("Введите номер телефона целиком с кодом страны, например +7 999 123-45-67.");
}

export function isPhoneCode(code: string): boolean {
  return /^\d{6}$/.test(code);
}

/** A server that answers a change of the account with a session has taken it for a sign-in. */
export function carriesTokens(reply: JsonRecord): boolean {
  return "access_token" in reply || "refresh_token" in reply;
}

function carriesSecrets(reply: JsonRecord): boolean {
  return carriesTokens(reply) || "code" in reply || "dev_code" in reply;
}

function parseIdentity(entry: unknown): SsoIdentity {
  const { id, provider_id, unlinked_at } = asRecord(entry);
  if (!isLowerCaseUuid(id) || !isProviderId(provider_id)) rejectInvalidSsoReply();
  if (unlinked_at === undefined || unlinked_at === null) return { id, provider_id };
  return isTime(unlinked_at) ? { id, provider_id, unlinked_at } : rejectInvalidSsoReply();
}
