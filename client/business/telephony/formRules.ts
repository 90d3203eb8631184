import type { SipAccountInput, TelephonySettingsInput } from "../../core/endpoints/telephony.ts";
import type { SipAccount, TelephonySettings } from "../../records/telephony.ts";

export interface SettingsForm {
  readonly enabled: boolean;
  readonly provider: string;
  readonly sipDomain: string;
  readonly sipRegistrarHost: string;
  readonly sipProxyHost: string;
  readonly sipProxyPort: string;
  readonly sipTransport: string;
  readonly sipRealm: string;
}

export interface AccountForm {
  readonly label: string;
  readonly login: string;
  /** Never the stored one. */
  readonly password: string;
  readonly uri: string;
  readonly callerId: string;
  readonly expirySeconds: string;
  readonly active: boolean;
  readonly needsRegister: boolean;
}

const EXPIRY_SECONDS = 3600;
export const SHORTEST_EXPIRY = 60;
export const LONGEST_EXPIRY = 86_400;

export function settingsFormOf(settings: TelephonySettings = {}): SettingsForm {
  return {
    enabled: settings.enabled ?? false,
    provider: settings.provider ?? "",
    sipDomain: settings.sip_domain ?? "",
    sipRegistrarHost: settings.sip_registrar_host ?? "",
    sipProxyHost: settings.sip_proxy_host ?? "",
    sipProxyPort: settings.sip_proxy_port ? String(settings.sip_proxy_port) : "",
    sipTransport: settings.sip_transport || "udp",
    sipRealm: settings.sip_realm ?? "",
  };
}

export function canSaveSettings({ enabled, provider, sipDomain }: SettingsForm): boolean {
  return !enabled || Boolean(provider.trim() && sipDomain.trim());
}

/** A port that is no number goes as null, which the server refuses in its own words. */
export function settingsInput(form: SettingsForm, stored: TelephonySettings = {}): TelephonySettingsInput {
  return {
    enabled: form.enabled,
    provider: form.provider.trim(),
    sipDomain: form.sipDomain.trim(),
    edgeMode: "kamailio_register_livekit_bridge",
    sipRegistrarHost: form.sipRegistrarHost.trim(),
    sipProxyHost: form.sipProxyHost.trim(),
    sipProxyPort: Number(form.sipProxyPort.trim()),
    sipTransport: form.sipTransport,
    sipRealm: form.sipRealm.trim(),
    velmoExtensionPrefix: stored.velmo_extension_prefix?.trim() ?? "",
    velmoExtensionMode: "request_uri_user",
  };
}

export function accountFormOf(account: SipAccount | undefined): AccountForm {
  return {
    label: account?.label ?? "",
    login: account?.sip_username ?? "",
    password: "",
    uri: account?.sip_uri_override ?? "",
    callerId: account?.outbound_caller_id ?? "",
    expirySeconds: String(account?.register_expires_seconds || EXPIRY_SECONDS),
    active: account?.active ?? true,
    needsRegister: account?.register_enabled ?? true,
  };
}

export function canSaveAccount({ label, login, expirySeconds }: AccountForm): boolean {
  const seconds = Number(expirySeconds);
  const isExpiry = Number.isInteger(seconds) && seconds >= SHORTEST_EXPIRY && seconds <= LONGEST_EXPIRY;
  return Boolean(label.trim() && login.trim()) && isExpiry;
}

/** What the form leaves out comes from the account. */
export function accountInput(
  form: AccountForm,
  account: Pick<SipAccount, "user_id" | "from_uri_override" | "is_default_outbound">,
): SipAccountInput {
  return {
    userId: account.user_id,
    label: form.label.trim(),
    sipUsername: form.login.trim(),
    sipPassword: form.password.trim() || undefined,
    sipUriOverride: form.uri.trim() || undefined,
    fromUriOverride: account.from_uri_override,
    outboundCallerId: form.callerId.trim() || undefined,
    isDefaultOutbound: account.is_default_outbound,
    registerEnabled: form.needsRegister,
    registerExpiresSeconds: Number(form.expirySeconds),
    active: form.active,
  };
}

/** The account as it is stored. */
export function storedAccountInput(account: SipAccount): SipAccountInput {
  return {
    userId: account.user_id,
    label: account.label,
    sipUsername: account.sip_username,
    sipUriOverride: account.sip_uri_override,
    fromUriOverride: account.from_uri_override,
    outboundCallerId: account.outbound_caller_id,
    isDefaultOutbound: account.is_default_outbound,
    registerEnabled: account.register_enabled,
    registerExpiresSeconds: account.register_expires_seconds,
    registrationStatus: account.registration_status,
    registrationError: account.registration_error,
    active: account.active,
  };
}
