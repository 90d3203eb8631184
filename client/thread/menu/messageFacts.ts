import type { ComponentType } from "react";
import { stripCitations } from "../../core/messageText/citations.ts";
import { messageText } from "../../core/messageText/messageText.ts";
import type { Command } from "../../frame/Command.ts";
import { isConfirmedMessage, isUnsentMessage, isVisibleMessage, type Message } from "../../records/message.ts";
import type { ThreadSubject } from "../threadInputs.ts";

/** What every command on messages knows of the open chat. */
export type OpenChatFacts = Pick<
  ThreadSubject,
  | "activeConversation"
  | "threadConversationId"
  | "currentUserId"
  | "assetToken"
  | "canDeleteMessagesForEveryone"
  | "composerEnabled"
>;

export interface MessageFacts extends OpenChatFacts {
  readonly messageId: string;
  /** Missing when the message has left the thread while its menu is open. */
  readonly message: Message | undefined;
  /** What the user had selected inside this message when the menu opened. */
  readonly selectedText: string;
}

export type MessageCommand = Command<MessageFacts>;

/** An entry that draws itself, such as one that opens a submenu. */
export interface MessageMenuView {
  isOffered(facts: MessageFacts): boolean;
  readonly Item: ComponentType<{ facts: MessageFacts }>;
}

/** The server cannot refer to a message that it has not confirmed. */
export function isKnownToServer({ message }: MessageFacts): boolean {
  return !message || isConfirmedMessage(message);
}

export function canReactToMessage({ message, activeConversation }: MessageFacts): boolean {
  const type = activeConversation?.type;
  return Boolean(
    type && type !== "telephony_dm" && message && isVisibleMessage(message) && isConfirmedMessage(message),
  );
}

export function canDeleteForEveryone(message: Message | undefined, chat: OpenChatFacts): boolean {
  if (!message || !isVisibleMessage(message) || isUnsentMessage(message)) return false;
  const byRole = message.sender_id === chat.currentUserId || chat.canDeleteMessagesForEveryone;
  return message.capabilities?.can_delete ?? byRole;
}

/** Whatever others have written under a message goes with it. */
export function deletionForEveryoneText(messages: readonly (Message | undefined)[]): string {
  const hasComments = messages.some((message) => message?.discussion?.comment_count);
  return hasComments ? "Удалить у всех с комментариями" : "Удалить у всех";
}

export function messageCopyText(message: Message | undefined): string {
  const text = message ? stripCitations(messageText(message) || message.transcript_text || "") : "";
  return text.trim() ? text : "";
}
