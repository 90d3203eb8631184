import type { Poll } from "./poll.ts";

export type MessageContentKind = "message" | "sticker" | "gif" | "voice" | "poll" | "deleted";

/** "pending" and "failed" mark copies that only this device knows. */
export type DeliveryStatus = "pending" | "failed" | "sent" | "read";

export type MessagePartType =
  | "text"
  | "thinking"
  | "status"
  | "research_progress"
  | "research_summary"
  | "tool_card"
  | "agent_options"
  | "telegram";

export interface MessagePart {
  type: MessagePartType;
  text?: string;
  /** Depends on the type. A part whose `visible` is false is not shown. */
  data?: Record<string, unknown>;
}

export interface Mention {
  user_id: string;
  /** Character offsets into the body; `end` is exclusive. */
  start: number;
  end: number;
  label: string;
  read_at?: string | null;
  message_id?: string;
  conversation_id?: string;
}

export interface ReactionUser {
  user_id: string;
  display_name?: string;
  avatar_url?: string;
  avatar_version?: number | string;
}

export interface Reaction {
  emoji: string;
  count: number;
  reacted_by_me?: boolean;
  users?: ReactionUser[];
}

/** A reaction to one of the user's messages that the user has not seen yet. */
export interface ReactionNotification {
  id: string;
  message_id: string;
  emoji: string;
  actor_display_name?: string;
}

/** How a message is quoted in a reply or a forward. */
export interface MessagePreview {
  message_id: string;
  sender_id?: string;
  sender_label?: string;
  content_kind?: MessageContentKind;
  body?: string;
  sticker_title?: string;
  gif_title?: string;
  voice_label?: string;
  unavailable?: boolean;
}

export type AttachmentKind = "image" | "video" | "file";

export interface AttachmentPreview {
  kind?: string;
  status?: string;
  security_mode?: string;
  failure_code?: string;
  manifest_url?: string;
  revision?: number | string;
  updated_at?: string;
  original_download_allowed?: boolean;
  original_download_requires_warning?: boolean;
}

export interface Attachment {
  id: string;
  kind: AttachmentKind;
  filename: string;
  mime_type: string;
  size_bytes: number;
  url: string;
  thumbnail_url?: string;
  width?: number;
  height?: number;
  preview?: AttachmentPreview;
  playback_status?: string;
  playback_url?: string;
  playback_mime_type?: string;
}

export interface UploadProgress {
  loaded: number;
  total: number;
  /** Absent while the total is unknown. */
  percent?: number;
}

export interface Sticker {
  id: string;
  title?: string;
  emoji?: string;
  asset_url?: string;
  preview_url?: string;
  format?: string;
  kind?: string;
}

export interface MessageGif {
  id: string;
  title?: string;
  url: string;
  preview_url?: string;
  mime_type?: string;
  width?: number;
  height?: number;
}

export interface MessageVoice {
  attachment_id: string;
  url: string;
  mime_type?: string;
  duration_ms: number;
  size_bytes?: number;
}

/** The comments of a channel post. */
export interface MessageDiscussion {
  comment_count?: number;
  unread_count?: number;
  recent_commenters?: { user_id: string; display_name?: string; avatar_version?: number | string }[];
  revision?: number;
}

export interface MessageCapabilities {
  can_edit?: boolean;
  can_delete?: boolean;
  can_pin?: boolean;
  can_view_readers?: boolean;
}

/** The server leaves empty lists out, so every list is optional. */
export interface Message {
  /** "local-" and the request id for an unconfirmed copy; "stream:" and the stream id for an answer being written. */
  id: string;
  conversation_id: string;
  client_request_id?: string;
  created_at: string;
  edited_at?: string | null;
  sender_id: string;
  sender_label?: string;
  sender_avatar_url?: string;
  sender_is_virtual?: boolean;
  sender_virtual_badge?: string;
  sender_external_provider?: string;
  is_own?: boolean;
  display_author?: { label?: string };
  content_kind: MessageContentKind;
  body: string;
  parts?: MessagePart[];
  mentions?: Mention[];
  attachments?: Attachment[];
  /** Never sent by the server. */
  upload_progress?: UploadProgress;
  sticker?: Sticker;
  gif?: MessageGif;
  voice?: MessageVoice;
  poll?: Poll;
  /** Never sent by the server: the poll of a message that is not sent yet. */
  pending_poll?: Record<string, unknown>;
  /** Never sent by the server: an unsent message that could not arrive as it is. */
  refused?: boolean;
  transcript_status?: string;
  transcript_text?: string;
  transcript_error_message?: string;
  transcript_reason_code?: string;
  transcript_retry_eligible?: boolean;
  imported_from_provider?: string;
  reply_to_message_id?: string;
  reply_preview?: MessagePreview;
  forwarded_from_message_id?: string;
  forward_preview?: MessagePreview;
  reactions?: Reaction[];
  delivery_status?: DeliveryStatus;
  deleted_for_all?: boolean;
  read_by_user_ids?: string[];
  read_recipient_user_ids?: string[];
  read_by_count?: number;
  read_recipient_count?: number;
  read_by_all?: boolean;
  view_count?: number;
  discussion?: MessageDiscussion;
  capabilities?: MessageCapabilities;
  metadata?: Record<string, unknown>;
}

/** An assistant's answer while it is being written. */
export interface MessageStream {
  conversation_id: string;
  stream_id: string;
  /** Anything but "failed" and "cancelled" counts as running. */
  state: string;
  parts?: MessagePart[];
  accumulated_content?: string;
  final_message_id?: string;
  sender_user_id: string;
  created_at: string;
}

export interface MessagePage {
  messages?: Message[];
  /** Absent at the start of the history. */
  next_cursor?: { before_id?: string; before_created_at?: string } | null;
  oldest_unread_message_id?: string;
  unseen_reactions?: ReactionNotification[];
}

/** Where the page before a window starts. */
export interface HistoryCursor {
  beforeId: string;
  beforeCreatedAt?: string;
}

/** A phone's photo has up to 108 million. A moving picture is drawn anew for each of its frames. */
const MOST_PIXELS = { still: 110_000_000, moving: 8_500_000 };

export function isSvg(mimeType: string): boolean {
  return /^image\/svg/i.test(mimeType);
}

/** Two kilobytes can freeze all who open the chat, so without a small copy such a picture is shown as a file. */
export function isHeavyPicture(picture: Pick<Attachment, "mime_type" | "width" | "height">): boolean {
  const { mime_type, width = 0, height = 0 } = picture;
  return isSvg(mime_type) || width * height > MOST_PIXELS[mime_type === "image/gif" ? "moving" : "still"];
}

export function isMessage(value: unknown): value is Message {
  const record = value as Partial<Message> | null | undefined;
  return (
    typeof record?.id === "string" &&
    typeof record.conversation_id === "string" &&
    typeof record.created_at === "string"
  );
}

export function isVisibleMessage(message: Message): boolean {
  return !message.deleted_for_all && message.content_kind !== "deleted";
}

export function isOwnMessage(message: Message, userId: string): boolean {
  return Boolean(message.is_own) || message.sender_id === userId;
}

/** Pending or failed: the server may never have heard of it. */
export function isUnsentMessage(message: Message): boolean {
  return message.delivery_status === "pending" || message.delivery_status === "failed";
}

export function isConfirmedMessageId(id: string): boolean {
  return id !== "" && id === id.trim() && !id.includes(":") && !/^(local|pending|stream)-/i.test(id);
}

/** Only confirmed messages can mark how far a chat has been read. */
export function isConfirmedMessage(message: Message | null | undefined): boolean {
  return Boolean(message && isConfirmedMessageId(message.id) && !isUnsentMessage(message));
}

/** The channel is shown as the post's author, in place of whoever sent it. */
export function isSignedByChannel({ display_author: author, sender_label }: Message): boolean {
  return Boolean(author?.label) && author?.label !== sender_label;
}
