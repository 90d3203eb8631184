import type { PinState } from "../../client/records/conversation.ts";
import type { AttachmentKind, MessageGif, MessagePart, MessagePreview } from "../../client/records/message.ts";

// What the server stores. Times are milliseconds here and become texts only in answers.

export interface Organisation {
  instanceId: string;
  title: string;
  termsEdition: number;
  users: Map<string, User>;
  spaces: Map<string, StoredSpace>;
  conversations: Map<string, Conversation>;
  /** Deleted messages stay here, so that replies to them can say so. */
  messages: Map<string, StoredMessage>;
  messagesByAttachment: Map<string, StoredMessage>;
}

export interface StoredFile {
  name: string;
  type: string;
  bytes: Uint8Array;
}

export interface HasPhoto {
  id: string;
  photo?: StoredFile;
  photoVersion: number;
}

export interface Availability {
  kind: "available" | "away" | "vacation";
  message?: string;
  startsAt?: number;
  expiresAt?: number;
  timeZone?: string;
  revision: number;
}

export interface Device {
  platform: string;
  appearance: "system" | "light" | "dark";
  lightTheme: "mint" | "telegram";
  lastOnlineAt?: number;
}

export interface User extends HasPhoto {
  /** Empty for an assistant. */
  phone: string;
  firstName: string;
  lastName: string;
  isVirtual: boolean;
  isModerator: boolean;
  profileCompletedAt?: number;
  acceptedTermsEdition: number;
  availability: Availability;
  lastSeenAt?: number;
  /** Made-up colleagues who look as if they were at their desk. */
  appearsOnline: boolean;
  /** The same, with a headset on. */
  appearsOnCall?: boolean;
  /** By a moderator: no way of signing in works until one restores the user. */
  suspended?: boolean;
  /** When this user blocked each of these, oldest first. */
  blockedAt?: Map<string, number>;
  devices: Map<string, Device>;
  folders: Folder[];
  conversationIds: Set<string>;
  /** The direct chat with each peer; under the user's own id, the saved messages. */
  directChatIds: Map<string, string>;
}

export type Role = "owner" | "admin" | "member";

export interface StoredSpace extends HasPhoto {
  title: string;
  description: string;
  ownerId: string;
  createdAt: number;
  roles: Map<string, Role>;
  folders: Folder[];
}

export interface Folder {
  id: string;
  title: string;
  conversationIds: string[];
}

export interface Conversation extends HasPhoto {
  type: "dm" | "group" | "channel" | "saved";
  title: string;
  spaceId?: string;
  callsEnabled: boolean;
  createdAt: number;
  /** Only ever rises, so that no two messages of a conversation share a time. */
  lastPostedAt: number;
  members: Map<string, Member>;
  /** Oldest first, without the deleted ones. */
  messages: StoredMessage[];
  pinnedMessages: StoredMessage[];
  /** By sender and client request id: a repeated send finds its first result. */
  sends: Map<string, StoredMessage>;
}

export interface Member {
  user: User;
  role: Role;
  joinedAt: number;
  /** A direct chat that someone else opened stays out of the list until its first message. */
  listed: boolean;
  muted: boolean;
  pins: PinState[];
  readAt: number;
  /** Set while the chat is marked unread by hand. `readAt` never moves back. */
  markedUnread?: { from?: StoredMessage };
  clearedAt: number;
  hiddenIds: Set<string>;
  mentionedIn: Set<StoredMessage>;
  unseenReactions: StoredReaction[];
  lastReactionAt: number;
}

export interface StoredMention {
  userId: string;
  start: number;
  end: number;
  label: string;
  readAt?: number;
}

export interface StoredReaction {
  id: string;
  messageId: string;
  emoji: string;
  user: User;
}

export interface StoredAttachment extends StoredFile {
  id: string;
  kind: AttachmentKind;
}

export interface StoredMessage {
  id: string;
  conversationId: string;
  senderId: string;
  clientRequestId?: string;
  createdAt: number;
  editedAt?: number;
  deleted?: boolean;
  body: string;
  parts?: MessagePart[];
  mentions: StoredMention[];
  attachments: StoredAttachment[];
  gif?: MessageGif;
  voiceDurationMs?: number;
  replyToId?: string;
  forwardedFrom?: MessagePreview;
  reactions: StoredReaction[];
}
