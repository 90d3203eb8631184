import type { ComponentType, ReactNode } from "react";
import type { ConversationType } from "../../records/conversation.ts";
import type { Message } from "../../records/message.ts";
import type { ContactsByUserId } from "../../session/contacts/contactBook.ts";

/** What is the same for all rows of a chat. */
export interface RowSetting {
  readonly conversationType: ConversationType;
  readonly currentUserId: string;
  readonly assetToken: string;
  /** Messages are being selected. */
  readonly selecting: boolean;
  readonly commentsEnabled?: boolean;
  readonly canManage?: boolean;
  /** Holds the recording of a meeting whose transcript is still to come. */
  readonly recordingMessageId?: string;
  /** For the names of quoted authors and of those who reacted. Absent where the chat may hide who wrote. */
  readonly contacts?: ContactsByUserId;
  /** What a press on a reaction does where it doesn't react. */
  readonly reactionTitle?: string;
}

export interface ContentProps {
  message: Message;
  setting: RowSetting;
  senderLabel: string;
  /** The message's rendered Markdown; empty when it has no text. */
  text: ReactNode;
  /** Time and delivery mark. Only a content that `takesFoot` is given them, and must then draw them. */
  foot: ReactNode;
}

/** From top to bottom. A "body" stands in the place of the text, and only the first that shows is drawn. */
export type ContentPlace = "aboveText" | "body" | "belowText" | "inFoot" | "belowFoot" | "underBubble";

/** One kind of thing that a message can hold besides plain text. */
export interface MessageContent {
  readonly place: ContentPlace;
  /** Asked for every row, so it only looks at fields. */
  shows(message: Message, setting: RowSetting): boolean;
  /** Usually a `lazyView` whose placeholder takes the content's room. It may have hooks. */
  readonly View: ComponentType<ContentProps>;
  /** When nothing follows it in the bubble, the time lies on it or in its last line. Never in a channel. */
  readonly takesFoot?: boolean;
  readonly bubbleClass?: string;
}
