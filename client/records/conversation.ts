import type { MessageContentKind, ReactionNotification } from "./message.ts";

export type ConversationType = "dm" | "group" | "channel" | "saved" | "telephony_dm";

export type SpaceLinkKind = "target_user" | "public_profile";

export interface PinState {
  id?: string;
  pin_kind?: "personal" | "space_wide";
  scope_type: "all" | "folder" | "space" | "space_folder";
  scope_id?: string;
  pinned_at?: string;
}

export interface PinnedMessagePreview {
  message_id: string;
  content_kind?: MessageContentKind;
  body?: string;
  sticker_title?: string;
  gif_title?: string;
  voice_label?: string;
  image_thumbnail_url?: string;
}

export interface ServiceState {
  status?: "open" | "resolved";
  space_id?: string;
  conversation_id?: string;
  queue_folder_id?: string;
  queue_title?: string;
  responsible_user_id?: string;
  responsible_name?: string;
  active_request_count?: number;
  worst_sla_state?: string;
}

/** Marks a conversation as the comments of a post, or (`is_thread`) as a branch of a group, which the list shows. */
export interface ConversationDiscussion {
  conversation_id?: string;
  parent_conversation_id?: string;
  parent_message_id?: string;
  is_thread?: boolean;
  title?: string;
  title_revision?: number;
  revision?: number;
}

export interface ConversationCapabilities {
  can_send?: boolean;
  can_manage?: boolean;
  can_view_readers?: boolean;
  can_rename?: boolean;
  can_pin?: boolean;
  can_edit?: boolean;
  can_delete?: boolean;
}

/** Who a person is in an external channel. */
export interface ExternalIdentity {
  bridge_id?: string;
  bridge_title?: string;
  provider: string;
  provider_user_id: string;
  provider_chat_id?: string;
  display_name?: string;
  username?: string;
  email?: string;
  phone?: string;
  metadata?: Record<string, string>;
  /** The identity has been verified. */
  signed?: boolean;
}

export interface ConversationSummary {
  id: string;
  type: ConversationType;
  title?: string;
  subtitle?: string;
  status?: string;
  role?: string;
  owner_user_id?: string;
  member_count?: number;
  avatar_url?: string;
  avatar_version?: number | string;
  external_provider?: string;

  space_id?: string;
  space_title?: string;
  space_avatar_url?: string;
  space_avatar_version?: number | string;
  space_group_visibility?: string;
  calls_enabled?: boolean;
  polls_enabled?: boolean;
  has_external_members?: boolean;

  peer_user_id?: string;
  peer_display_name?: string;
  peer_phone_hint?: string;
  peer_is_virtual?: boolean;
  peer_virtual_available?: boolean;
  peer_is_external?: boolean;
  /** The peer's accounts in the outside channels that they write from. */
  external_identities?: ExternalIdentity[];

  /** In an update, null clears the held id and a missing field keeps it. */
  last_message_id?: string | null;
  last_message_at?: string | null;
  last_message_preview?: string;
  last_message_sender_label?: string;
  last_message_sender_avatar_url?: string;
  last_activity_at?: string | null;

  /** Has up to nine fraction digits, more than a `Date` holds. */
  read_at?: string | null;
  unread_count?: number;
  manually_unread?: boolean;
  oldest_unread_message_id?: string | null;
  has_unread_mentions?: boolean;
  unread_mentions_count?: number;
  oldest_unread_mention_message_id?: string | null;
  unread_comment_mentions_count?: number;
  comment_mention_target?: { parent_conversation_id: string; parent_message_id: string; comment_id: string } | null;
  unseen_reaction_count?: number;
  latest_unseen_reaction?: ReactionNotification | null;
  muted?: boolean;

  memo_access_scope?: string;
  capabilities?: ConversationCapabilities;
  group_capabilities?: Record<string, boolean | undefined>;
  channel?: { revision?: number; converted_from_group?: boolean; comments_enabled?: boolean; author_mode?: string };
  comments?: { revision?: number; comments_enabled?: boolean };
  discussion?: ConversationDiscussion;
  service_state?: ServiceState | null;
  pinned_messages?: PinnedMessagePreview[] | null;
  scheduled_message_meta?: { visible_count?: number };
  pin_state?: PinState[];
  /** Serves administration only and never enters the list. */
  management_only?: boolean;

  /** Set on an entry that a space shows in place of something else; the `open_…` fields say what it opens. */
  space_link_id?: string;
  space_link_kind?: SpaceLinkKind;
  space_link_added_by?: string;
  hidden_from_space?: boolean;
  open_conversation_id?: string;
  open_target_user_id?: string;
  open_public_space_id?: string;
  open_public_space_folder_id?: string;
}

export interface ConversationReadState {
  conversation_id: string;
  reader_user_id: string;
  read_at?: string | null;
  unread_count?: number;
  oldest_unread_message_id?: string | null;
  manually_unread?: boolean;
}

export interface ConversationReactionState {
  conversation_id: string;
  last_activity_at?: string | null;
  unseen_reaction_count?: number;
  latest_unseen_reaction?: ReactionNotification | null;
}

export interface GroupMember {
  user_id: string;
  role?: "owner" | "admin" | "member";
  display_name?: string;
  first_name?: string;
  last_name?: string;
  phone_hint?: string;
  avatar_url?: string;
  avatar_version?: number | string;
  is_virtual?: boolean;
  is_external?: boolean;
  can_receive_ownership?: boolean;
}

export interface MemberPage {
  members?: GroupMember[];
  member_count?: number;
  next_cursor?: string;
}

export function isConversationSummary(value: unknown): value is ConversationSummary {
  const record = value as Partial<ConversationSummary> | null | undefined;
  return typeof record?.id === "string" && typeof record.type === "string";
}
