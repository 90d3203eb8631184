import type { AvailabilityStatus } from "./status.ts";
import type { UserProfile } from "./user.ts";

export type AppearanceMode = "system" | "light" | "dark";
export type LightTheme = "mint" | "telegram";

/** This device as the server knows it, with its look. */
export interface CurrentDevice {
  device_id?: string;
  appearance?: AppearanceMode;
  light_theme?: LightTheme;
}

export type VideoEffectMode = "none" | "blur" | "virtual_background";

export interface VideoEffect {
  mode: VideoEffectMode;
  blur_radius: number;
  selected_background_id: string;
}

export interface VideoBackground {
  id: string;
  asset_url: string;
}

/** What the own profile and its settings contribute to the session. */
export interface SessionSettings {
  user: UserProfile;
  currentDevice?: CurrentDevice;
  muteNewPublicSpaceGroups?: boolean;
  hideThreadsFromChatLists?: boolean;
  videoEffect?: VideoEffect;
  videoBackgrounds?: VideoBackground[];
  availabilityStatus?: AvailabilityStatus;
  availabilityServerTime?: string;
}

/** The one signed-in session. Any change but that of the status restarts the socket and the loads: keep nothing volatile here. */
export interface AuthSession extends SessionSettings {
  /** A refused corporate session is recovered instead of being signed out. */
  corporateLogin?: boolean;
  accessToken: string;
  refreshToken: string;
  /** Counts this client's changes of `hideThreadsFromChatLists`, so that a slow profile load can't undo one. */
  threadListPreferenceRevision?: number;
}

export interface TokenPair {
  access_token: string;
  refresh_token: string;
  current_device?: CurrentDevice;
}

/** The answer of every way to sign in. */
export interface AuthReply extends TokenPair {
  user: UserProfile;
  /** "oidc" for a corporate sign-in. */
  auth_method?: string;
}

export type OtpChannel = "sms" | "vk" | "flash_call" | "otp_call";

export interface OtpChallenge {
  request_id: string;
  delivery_channel?: string;
  expires_in_seconds: number;
  retry_after_seconds: number;
  available_channels?: readonly string[];
  is_new_user?: boolean;
  /** Sent by test servers only. */
  dev_code?: string;
}

export interface AuthenticatorChallenge {
  status: "code_required" | "setup_required" | "pending_verification";
  enrollment_id?: string;
  challenge_id?: string;
  /** The address of a picture: the QR code that sets the authenticator up. */
  authenticator_qr_data?: string;
  authenticator_url?: string;
}

export interface WorkspaceBackground {
  revision: number;
  image: { id: string; content_type: string; asset_url: string } | null;
}

export interface CallRingtone {
  revision: number;
  /** Null stands for the built-in ringtone. */
  audio: { id: string; content_type: string; asset_url: string } | null;
}

export interface OwnProfile {
  user: UserProfile;
  current_device?: CurrentDevice;
  mute_new_public_space_groups?: boolean;
  hide_threads_from_chat_lists?: boolean;
  video_effect?: VideoEffect;
  video_backgrounds?: VideoBackground[];
  status?: AvailabilityStatus;
  server_time?: string;
  workspace_background?: WorkspaceBackground;
  call_ringtone?: CallRingtone;
}

export interface TermsPolicy {
  terms_version: string;
  terms_accepted: boolean;
  terms_url?: string;
  privacy_url?: string;
  safety_url?: string;
}
