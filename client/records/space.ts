import type { ConversationSummary, GroupMember } from "./conversation.ts";
import type { SpaceTelephony } from "./telephony.ts";
import type { UserProfile } from "./user.ts";

export interface Space {
  id: string;
  title: string;
  description?: string;
  avatar_url?: string;
  avatar_version?: number | string;
  owner_user_id?: string;
  public_service_enabled?: boolean;
  billing_status?: string;
  created_at?: string;
  updated_at?: string;
}

export type SpaceRole = "owner" | "admin" | "member";

export interface SpaceMember {
  user_id: string;
  role: SpaceRole;
  joined_at?: string;
  is_support?: boolean;
  user?: Omit<UserProfile, "id"> & { user_id: string };
}

/** A group or a channel of a space. `members` may be only a part of them. */
export interface SpaceGroupEntry {
  conversation: ConversationSummary;
  members?: GroupMember[];
  member_count?: number;
}

export interface SpaceRoster {
  space: Space;
  members?: SpaceMember[];
  current_user_role?: SpaceRole;
}

/** The answer to reading a space, and to most changes of one. */
export interface SpaceSnapshot extends SpaceRoster {
  groups?: SpaceGroupEntry[];
  channels?: SpaceGroupEntry[];
  telephony?: SpaceTelephony;
  capabilities?: { can_create_space_folder?: boolean };
}

/** A site that may show the space in a frame. */
export interface EmbedOrigin {
  id: string;
  origin: string;
  label?: string;
  enabled: boolean;
}

/** The tabs of a space's page and the sections that its menu leads to, in their order. */
export const SPACE_TABS = ["members", "groups", "virtual", "folders", "bridges", "billing", "rooms", "embed"] as const;

export type SpaceSettingsTab = (typeof SPACE_TABS)[number];
