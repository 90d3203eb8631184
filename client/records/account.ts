export interface SignedInDevice {
  device_id: string;
  platform?: string;
  is_current?: boolean;
  last_online_at?: string;
}

/** An account of an outside service that AI agents may use on the user's behalf. */
export interface OAuthConnection {
  id: string;
  provider: string;
  account_id?: string;
  account_label?: string;
  /** Anything but "revoked" means active. */
  status?: string;
  usage_count?: number;
  last_used_at?: string;
  last_error?: string;
}

export interface OAuthGrant {
  grant_id: string;
  virtual_user_title?: string;
  tool_title?: string;
  mcp_server_title?: string;
  status?: string;
}

export interface OAuthConnectionDetails extends OAuthConnection {
  usage?: OAuthGrant[];
}

export interface InviteRecord {
  id: string;
  code: string;
  /** Anything but "used" means that it can still be used. */
  status: string;
  used_user_label?: string;
}

export interface InviteSummary {
  remaining_invites: number;
  total_quota: number;
  invites?: InviteRecord[];
}
