import type { ExternalIdentity, PinState } from "../../client/records/conversation.ts";
import type { AttachmentKind, MessageGif, MessagePart, MessagePreview, Sticker } from "../../client/records/message.ts";
import type { StoredAgent } from "./resources/agents/storedAgent.ts";
import type { StoredSchedule } from "./resources/scheduled/storedSchedule.ts";
import type { StoredService } from "./resources/serviceRequests/storedService.ts";
import type { SpaceLink, StoredSpaceFolder } from "./resources/spaceFolders/storedFolders.ts";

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

/** Its bytes are in the file store. */
export interface StoredFile {
  name: string;
  type: string;
  size: number;
  fileKey: string;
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
  /** Writes to the service of a space, or is called on the telephone, without an account: nobody reaches them elsewhere. */
  isGuest?: boolean;
  /** Names the program that runs an assistant with a job of its own. */
  controllerKey?: string;
  /** Set for the AI agent of a space. */
  agent?: StoredAgent;
  isModerator: boolean;
  profileCompletedAt?: number;
  acceptedTermsEdition: number;
  availability: Availability;
  lastSeenAt?: number;
  /** Made-up colleagues who look as if they were at their desk. */
  appearsOnline: boolean;
  /** The same, with a headset on. */
  appearsOnCall?: boolean;
  /** Absent until the user's first call. */
  callActivity?: { onCall: boolean; revision: number };
  /** By a moderator: no way of signing in works until one restores the user. */
  suspended?: boolean;
  /** Who this user is in external channels. */
  externalIdentities?: ExternalIdentity[];
  /** What this user calls other people, by their ids. */
  personalNames?: Map<string, Pick<User, "firstName" | "lastName">>;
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
  /** For an unpaid bill. */
  suspended?: boolean;
  /** Whether visitors find its public lines. */
  publicServiceEnabled?: boolean;
  folders: StoredSpaceFolder[];
  links?: SpaceLink[];
}

export interface Folder {
  id: string;
  title: string;
  conversationIds: string[];
}

export interface Conversation extends HasPhoto {
  type: "dm" | "group" | "channel" | "saved" | "telephony_dm";
  title: string;
  spaceId?: string;
  /** Everybody in its space belongs to it. */
  isPublic?: boolean;
  /** Its space shows it only in folders. */
  hiddenFromSpace?: boolean;
  /** Absent until a channel's settings are first set. */
  channel?: ChannelSettings;
  /** Set when it is the talk under a message of another chat, whose members it shares. */
  discussion?: Discussion;
  /** Those under its own messages. */
  discussions?: Conversation[];
  /** Set when a client of the space writes here. */
  service?: StoredService;
  /** Set when its other side is a telephone. */
  phoneNumber?: string;
  callsEnabled: boolean;
  memoForSpaceOnly?: boolean;
  createdAt: number;
  /** Only ever rises, so that no two messages of a conversation share a time. */
  lastPostedAt: number;
  members: Map<string, Member>;
  /** Oldest first, without the deleted ones. */
  messages: StoredMessage[];
  pinnedMessages: StoredMessage[];
  schedules?: StoredSchedule[];
  /** Pins of the chat itself that everyone in its space sees. */
  spacePins?: PinState[];
  /** By sender and client request id: a repeated send finds its first result. */
  sends: Map<string, StoredMessage>;
}

export interface Discussion {
  parent: Conversation;
  post: StoredMessage;
  /** Started in a group, with a title. Comments of a channel's post are reached only through that post. */
  isThread: boolean;
  starterId: string;
  titleRevision: number;
  /** Rises whenever a comment comes or goes. */
  revision: number;
}

export interface ChannelSettings {
  revision: number;
  commentsEnabled: boolean;
  authorMode: "channel" | "sender";
  convertedFromGroup?: boolean;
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
  width?: number;
  height?: number;
  thumbnail?: StoredFile;
  playback?: "processing" | "ready" | "failed";
  preview?: StoredPreview;
}

export type OfficeKind = "docx" | "xlsx" | "pptx";

export interface StoredPreview {
  readonly kind: OfficeKind;
  readonly status: "queued" | "processing" | "ready" | "blocked" | "unsupported" | "failed";
  readonly failure?:
    | "unsafe_document"
    | "encrypted_document"
    | "too_large"
    | "unsupported_content"
    | "processing_failed";
}

export interface StoredTranscript {
  status: "queued" | "processing" | "completed" | "skipped" | "failed";
  text?: string;
  reason?: string;
  error?: string;
  canRetry?: boolean;
}

/** Shared by a message and its forwarded copies. */
export interface StoredPoll {
  id: string;
  authorId: string;
  /** Where it is shown; first where it was asked. */
  conversationIds: string[];
  question: string;
  options: { id: string; text: string }[];
  anonymous: boolean;
  multipleAnswers: boolean;
  quiz?: { correctOptionId: string; explanation: string };
  closed: boolean;
  /** By user. A vote that was taken back stays as an empty ballot. */
  ballots: Map<string, { optionIds: string[]; revision: number; requestId?: string }>;
  revision: number;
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
  sticker?: Sticker;
  poll?: StoredPoll;
  metadata?: Record<string, unknown>;
  voiceDurationMs?: number;
  transcript?: StoredTranscript;
  replyToId?: string;
  forwardedFrom?: MessagePreview;
  /** It comes from a chat that was exported there. */
  importedFrom?: "telegram";
  /** A post that bears the channel's name, not its sender's. */
  signedByChannel?: boolean;
  /** When each user first saw this post. */
  viewedAt?: Map<string, number>;
  comments?: Conversation;
  reactions: StoredReaction[];
}
