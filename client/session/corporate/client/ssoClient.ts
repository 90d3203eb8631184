// The client never speaks to an identity provider. The server keeps a transaction and hands out the provider's
// address; once the user has signed in there, the client trades the transaction for its result.
import { asRecord, asText, isLowerCaseUuid, isRecord } from "../../../../shared/untrusted.ts";
import type { JsonRecord } from "../../../records/json.ts";
import type { AuthReply } from "../../../records/session.ts";
import { carriesTokens, createSsoAccount, type SsoAccount } from "./ssoAccount.ts";
import {
  assertConnectionCurrent,
  SERVER_CHANGED,
  type SsoAccountContext,
  ssoEnvironment,
  type SsoPurpose,
} from "./ssoConnection.ts";
import {
  isProviderId,
  readSsoDiscovery,
  type Rediscover,
  type SsoDiscovery,
  validateProviderHints,
} from "./ssoDiscovery.ts";
import { rejectInvalidSsoReply, SsoError } from "./ssoError.ts";
import { ssoFetch } from "./ssoFetch.ts";
import { createSsoTransactions, type SsoTransactions } from "./ssoTransactions.ts";
import { normalizeWorkEmail } from "./workEmail.ts";

/** Bound to the server and the account of its creation: after a change of either, every call fails. */
export interface SsoClient<Result = unknown> extends SsoDiscovery, SsoTransactions<Result>, SsoAccount {
  purpose: SsoPurpose;
  desktop: boolean;
  assertCurrent(): Promise<void>;
  /** The ids of the providers that suit a work address. */
  resolveProviders(email: string, signal: AbortSignal): Promise<string[]>;
}

export interface SsoLinkResult {
  identity_id: string;
  provider_id: string;
}

export function createSsoLoginClient(signal: AbortSignal): Promise<SsoClient<AuthReply>> {
  return createSsoClient(signal, "login", acceptSession);
}

export async function createSsoLinkClient(
  signal: AbortSignal,
  context: SsoAccountContext,
): Promise<SsoClient<SsoLinkResult>> {
  if (!isToken(context.getAccessToken()))
    throw new SsoError("Войдите в аккаунт заново, чтобы подключить корпоративный вход.");
  return createSsoClient(signal, "link", acceptLink, context);
}

export async function createSsoReauthClient(
  signal: AbortSignal,
  context: Required<SsoAccountContext>,
): Promise<SsoClient<AuthReply>> {
  const { getAccessToken, userId, deviceId } = context;
  if (!isToken(getAccessToken()) || !isLowerCaseUuid(userId) || !deviceId) rejectInvalidSsoReply();

  function acceptConfirmation(reply: JsonRecord): AuthReply {
    const session = acceptSession(reply);
    const isOwn = session.user.id === userId && session.current_device?.device_id === deviceId;
    return isOwn && session.access_token !== getAccessToken() ? session : rejectInvalidSsoReply();
  }
  return createSsoClient(signal, "reauthenticate", acceptConfirmation, context);
}

async function createSsoClient<Result>(
  creation: AbortSignal,
  purpose: SsoPurpose,
  accept: (reply: JsonRecord) => Result,
  context?: SsoAccountContext,
): Promise<SsoClient<Result>> {
  const connection = { environment: await ssoEnvironment(), purpose, context };
  const discovery = await readSsoDiscovery(connection, creation);

  const rediscover: Rediscover = async (signal, changedText) => {
    const fresh = await readSsoDiscovery(connection, signal);
    if (fresh.instance !== discovery.instance) throw new SsoError(changedText);
    return fresh;
  };

  return {
    ...discovery,
    ...createSsoTransactions(connection, rediscover, accept),
    ...createSsoAccount(connection, rediscover),
    purpose,
    desktop: connection.environment.desktop,
    assertCurrent: () => assertConnectionCurrent(connection),
    async resolveProviders(email, signal) {
      const body = { email: normalizeWorkEmail(email) };
      const fresh = await rediscover(signal, SERVER_CHANGED);
      const reply = await ssoFetch(connection, "/v1/auth/sso/resolve", { body, signal, access: "public" });
      validateProviderHints(reply, fresh.providers);
      return validateProviderHints(reply, discovery.providers);
    },
  };
}

function acceptSession(reply: JsonRecord): AuthReply {
  const hasTokens = asText(reply.access_token) !== "" && asText(reply.refresh_token) !== "";
  if (!hasTokens || !isLowerCaseUuid(asRecord(reply.user).id) || !isRecord(reply.current_device))
    rejectInvalidSsoReply();
  return reply as unknown as AuthReply;
}

function acceptLink(reply: JsonRecord): SsoLinkResult {
  const { identity_id, provider_id } = reply;
  if (!isLowerCaseUuid(identity_id) || !isProviderId(provider_id) || carriesTokens(reply)) rejectInvalidSsoReply();
  return { identity_id, provider_id };
}

function isToken(token: string): boolean {
  return /^\S+$/.test(token);
}
