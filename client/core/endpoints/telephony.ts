/*
 * Manages the telephony of a space, from its settings to its SIP accounts, trunks, bindings and
 * extensions, and opens phone conversations. Paths below a space start from telephonyPath, and the
 * id of a single entry is added through route, which encodes it. The inputs are camelCase records
 * that get mapped to snake_case bodies. Changes below a space are typed to answer with a
 * SpaceSnapshot, so a caller can take the space's new state from the reply.
 */
import type { Call } from "../../records/call.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import type { SpaceSnapshot } from "../../records/space.ts";
import type { SpaceTelephony } from "../../records/telephony.ts";
import { apiRequest } from "../requests/apiRequest.ts";
import { route } from "./wire.ts";

/**
 * All fields are optional because the PATCH carries just those that are set: { enabled: false }
 * sends that one field. False, 0 and "" are values and are sent; undefined is what gets left out.
 */
export interface TelephonySettingsInput {
  enabled?: boolean;
  provider?: string;
  sipDomain?: string;
  edgeMode?: string;
  sipRegistrarHost?: string;
  sipProxyHost?: string;
  sipProxyPort?: number;
  sipTransport?: string;
  sipRealm?: string;
  velmoExtensionPrefix?: string;
  velmoExtensionMode?: string;
  enabledCodecs?: readonly string[];
  providerDisplayHint?: string;
}

/**
 * Serves creation and update alike, so the compiler demands no field for either.
 */
export interface SipAccountInput {
  label?: string;
  userId?: string;
  sipUsername?: string;
  /** Without one, the stored password stays. */
  sipPassword?: string;
  sipUriOverride?: string;
  fromUriOverride?: string;
  outboundCallerId?: string;
  isDefaultOutbound?: boolean;
  registerEnabled?: boolean;
  registerExpiresSeconds?: number;
  registrationStatus?: string;
  registrationError?: string;
  active?: boolean;
}

export interface SipTrunkInput {
  title: string;
  sipDomain: string;
  inboundIdentifier?: string;
  active?: boolean;
}

/** The calls come from an account or from a trunk. */
interface InboundRouteInput {
  /**
   * The type requires neither id and permits both, so the choice between account and trunk rests
   * with the caller.
   */
  sipAccountId?: string;
  sipTrunkId?: string;
  userId: string;
  active?: boolean;
}

export interface TelephonyBindingInput extends InboundRouteInput {
  didOrExtension: string;
  telephonyContactId?: string;
  displayLabel?: string;
}

export interface TelephonyExtensionInput extends InboundRouteInput {
  extension: string;
}

export interface PhoneConversationInput {
  spaceId: string;
  sipAccountId?: string;
  phoneNumberOrExtension: string;
  displayLabel?: string;
  /**
   * The reply's call is optional in its type, so a caller must cope with its absence even after
   * asking for one.
   */
  startCall?: boolean;
}

/**
 * The reply's telephony is optional, so callers must allow for a space that comes back without it.
 */
export function apiGetSpaceTelephony(token: string, spaceId: string, signal?: AbortSignal) {
  return apiRequest<{ telephony?: SpaceTelephony }>(telephonyPath(spaceId), { token, signal });
}

export function apiUpdateSpaceTelephony(token: string, spaceId: string, settings: TelephonySettingsInput) {
  // The body is written out field by field. A setting added to TelephonySettingsInput but not here
  // still compiles and is silently never sent.
  return apiRequest<SpaceSnapshot>(telephonyPath(spaceId), {
    method: "PATCH",
    token,
    body: {
      enabled: settings.enabled,
      provider: settings.provider,
      sip_domain: settings.sipDomain,
      edge_mode: settings.edgeMode,
      sip_registrar_host: settings.sipRegistrarHost,
      sip_proxy_host: settings.sipProxyHost,
      sip_proxy_port: settings.sipProxyPort,
      sip_transport: settings.sipTransport,
      sip_realm: settings.sipRealm,
      velmo_extension_prefix: settings.velmoExtensionPrefix,
      velmo_extension_mode: settings.velmoExtensionMode,
      enabled_codecs: settings.enabledCodecs,
      provider_display_hint: settings.providerDisplayHint,
    },
  });
}

export function apiCreateSipAccount(token: string, spaceId: string, account: SipAccountInput) {
  // Nothing is inserted after the base, so a plain template will do: telephonyPath has already
  // encoded the space id.
  const path = `${telephonyPath(spaceId)}/sip-accounts`;
  return apiRequest<SpaceSnapshot>(path, { method: "POST", token, body: accountFields(account) });
}

export function apiUpdateSipAccount(token: string, spaceId: string, accountId: string, account: SipAccountInput) {
  // The base is joined with + and not inserted into route, which would encode it a second time and
  // turn its slashes into %2F. The account id does need route: "a/b" becomes "a%2Fb" and stays one
  // segment.
  const path = telephonyPath(spaceId) + route`/sip-accounts/${accountId}`;
  return apiRequest<SpaceSnapshot>(path, { method: "PATCH", token, body: accountFields(account) });
}

export function apiDeleteSipAccount(token: string, spaceId: string, accountId: string) {
  const path = telephonyPath(spaceId) + route`/sip-accounts/${accountId}`;
  return apiRequest<SpaceSnapshot>(path, { method: "DELETE", token });
}

export function apiCreateSipTrunk(token: string, spaceId: string, trunk: SipTrunkInput) {
  const { title, sipDomain, inboundIdentifier, active } = trunk;
  // The title and SIP domain are required by the type; the other two drop out of the JSON when
  // undefined.
  const body = { title, sip_domain: sipDomain, inbound_identifier: inboundIdentifier, active };
  return apiRequest<SpaceSnapshot>(`${telephonyPath(spaceId)}/sip-trunks`, { method: "POST", token, body });
}

export function apiDeleteSipTrunk(token: string, spaceId: string, trunkId: string) {
  const path = telephonyPath(spaceId) + route`/sip-trunks/${trunkId}`;
  return apiRequest<SpaceSnapshot>(path, { method: "DELETE", token });
}

/**
 * Both route ids are passed on as given. An active of false is sent, while an undefined one is
 * left out, so the two are different requests.
 */
export function apiCreateTelephonyBinding(token: string, spaceId: string, binding: TelephonyBindingInput) {
  return apiRequest<SpaceSnapshot>(`${telephonyPath(spaceId)}/bindings`, {
    method: "POST",
    token,
    body: {
      sip_account_id: binding.sipAccountId,
      sip_trunk_id: binding.sipTrunkId,
      did_or_extension: binding.didOrExtension,
      user_id: binding.userId,
      telephony_contact_id: binding.telephonyContactId,
      display_label: binding.displayLabel,
      active: binding.active,
    },
  });
}

export function apiDeleteTelephonyBinding(token: string, spaceId: string, bindingId: string) {
  const path = telephonyPath(spaceId) + route`/bindings/${bindingId}`;
  return apiRequest<SpaceSnapshot>(path, { method: "DELETE", token });
}

export function apiCreateTelephonyExtension(token: string, spaceId: string, input: TelephonyExtensionInput) {
  const { sipAccountId, sipTrunkId, extension, userId, active } = input;
  // Takes the same route fields as a binding, but names the number "extension" where a binding has
  // "did_or_extension".
  const body = { sip_account_id: sipAccountId, sip_trunk_id: sipTrunkId, extension, user_id: userId, active };
  return apiRequest<SpaceSnapshot>(`${telephonyPath(spaceId)}/extensions`, { method: "POST", token, body });
}

export function apiDeleteTelephonyExtension(token: string, spaceId: string, extensionId: string) {
  const path = telephonyPath(spaceId) + route`/extensions/${extensionId}`;
  return apiRequest<SpaceSnapshot>(path, { method: "DELETE", token });
}

/**
 * This path names no space, so the space id travels in the body. The reply is a conversation, not
 * a SpaceSnapshot.
 */
export function apiOpenPhoneConversation(token: string, input: PhoneConversationInput) {
  return apiRequest<{ conversation: ConversationSummary; call?: Call }>("/v1/telephony/conversations", {
    method: "POST",
    token,
    body: {
      space_id: input.spaceId,
      sip_account_id: input.sipAccountId,
      phone_number_or_extension: input.phoneNumberOrExtension,
      display_label: input.displayLabel,
      start_call: input.startCall,
    },
  });
}

/**
 * Shared by creation and update, so that both send the same names. The password alone goes through
 * ||, which turns "" into undefined: a password field left blank in a form is not sent at all. The
 * other fields pass unchanged, so an empty label goes out as "" and differs from a label that was
 * left out.
 */
function accountFields(account: SipAccountInput) {
  return {
    label: account.label,
    user_id: account.userId,
    sip_username: account.sipUsername,
    sip_password: account.sipPassword || undefined,
    sip_uri_override: account.sipUriOverride,
    from_uri_override: account.fromUriOverride,
    outbound_caller_id: account.outboundCallerId,
    is_default_outbound: account.isDefaultOutbound,
    register_enabled: account.registerEnabled,
    register_expires_seconds: account.registerExpiresSeconds,
    registration_status: account.registrationStatus,
    registration_error: account.registrationError,
    active: account.active,
  };
}

/**
 * Encodes the space id, so callers append to the result and must not encode it again: "a b" gives
 * "/v1/spaces/a%20b/telephony".
 */
function telephonyPath(spaceId: string): string {
  return route`/v1/spaces/${spaceId}/telephony`;
}
