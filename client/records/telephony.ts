export interface TelephonySettings {
  enabled?: boolean;
  provider?: string;
  sip_domain?: string;
  edge_mode?: string;
  sip_registrar_host?: string;
  sip_proxy_host?: string;
  sip_proxy_port?: number;
  sip_transport?: string;
  sip_realm?: string;
  velmo_extension_prefix?: string;
  velmo_extension_mode?: string;
  enabled_codecs?: string[];
  provider_display_hint?: string;
}

/** A login at the exchange. The server never returns its password. */
export interface SipAccount {
  id: string;
  label?: string;
  user_id?: string;
  sip_username: string;
  auth_username?: string;
  sip_uri_override?: string;
  effective_sip_uri?: string;
  from_uri_override?: string;
  outbound_caller_id?: string;
  is_default_outbound?: boolean;
  register_enabled?: boolean;
  register_expires_seconds?: number;
  active?: boolean;
  registration_status?: string;
  registration_error?: string;
  registration_checked_at?: string;
  registered_at?: string;
  last_registration_attempt_at?: string;
  last_registration_expires_at?: string;
  updated_at?: string;
}

/** An inbound route that needs no registration. */
export interface SipTrunk {
  id: string;
  title: string;
  sip_domain: string;
  inbound_identifier?: string;
  active?: boolean;
}

/** Calls from one account or one trunk ring this user. */
interface InboundRoute {
  id: string;
  sip_account_id?: string;
  sip_trunk_id?: string;
  user_id: string;
  active?: boolean;
}

export interface TelephonyBinding extends InboundRoute {
  did_or_extension: string;
  telephony_contact_id?: string;
  display_label?: string;
}

export interface TelephonyExtension extends InboundRoute {
  extension: string;
}

export interface SpaceTelephony {
  settings?: TelephonySettings;
  sip_accounts?: SipAccount[];
  sip_trunks?: SipTrunk[];
  bindings?: TelephonyBinding[];
  velmo_extensions?: TelephonyExtension[];
}
