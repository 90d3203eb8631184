import { canEditMessage } from "../../conversations/drafts/canEditMessage.ts";
import {
  isConfirmedMessage,
  isOwnMessage,
  isUnsentMessage,
  isVisibleMessage,
  type Message,
} from "../../records/message.ts";
import { stripCitations } from "../../core/messageText/citations.ts";
import { messageText } from "../../core/messageText/messageText.ts";
import type { ThreadSubject } from "../threadInputs.ts";

export type MessageMenuAction =
  | "resend"
  | "reply"
  | "copy"
  | "copyMessageLink"
  | "copyLink"
  | "quote"
  | "edit"
  | "report"
  | "deleteForMe"
  | "deleteForAll";

export interface MessageMenuItem {
  readonly action: MessageMenuAction;
  readonly label: string;
  readonly danger?: boolean;
  /** The text that the action works on. */
  readonly text?: string;
}

export interface MessageMenuFacts extends Pick<
  ThreadSubject,
  "activeConversation" | "currentUserId" | "canDeleteMessagesForEveryone" | "composerEnabled"
> {
  /** Missing when the message has left the thread while its menu is open. */
  readonly message: Message | undefined;
  readonly selectedText: string;
}

/** The groups of the menu, from the top; none is empty. */
export function messageMenuItems(facts: MessageMenuFacts): MessageMenuItem[][] {
  const { message, selectedText, activeConversation, currentUserId, composerEnabled } = facts;
  const ownText = message ? messageCopyText(message) : "";
  const copyText = selectedText || ownText;
  const link = soleLinkOf(ownText);
  // The server cannot refer to a message that it has not confirmed.
  const confirmed = isConfirmedMessage(message);
  const answerable = composerEnabled && (confirmed || !message);
  const resendable = message?.delivery_status === "failed" && isOwnMessage(message, currentUserId);
  const editable = message && activeConversation && canEditMessage(message, activeConversation, currentUserId);
  const reportable = message && confirmed && !isOwnMessage(message, currentUserId);
  const reportLabel = message?.sender_is_virtual ? "Пожаловаться на ответ AI" : "Пожаловаться";
  return [
    [
      ...when(resendable, { action: "resend", label: "Повторить" }),
      ...when(answerable, { action: "reply", label: "Ответить" }),
      ...when(copyText, {
        action: "copy",
        label: selectedText ? "Копировать выделенный текст" : "Копировать",
        text: copyText,
      }),
      ...when(confirmed, { action: "copyMessageLink", label: "Копировать ссылку на сообщение" }),
      ...when(link, { action: "copyLink", label: "Копировать ссылку", text: link }),
      ...when(answerable && selectedText, { action: "quote", label: "Цитировать", text: selectedText }),
      ...when(editable, { action: "edit", label: "Редактировать" }),
    ],
    [
      ...when(reportable, { action: "report", label: reportLabel }),
      ...when(true, { action: "deleteForMe", label: "Удалить у меня", danger: true }),
      ...when(canDeleteForEveryone(facts), { action: "deleteForAll", label: "Удалить у всех", danger: true }),
    ],
  ].filter((group) => group.length > 0);
}

export function canReactToMessage({ message, activeConversation }: MessageMenuFacts): boolean {
  const type = activeConversation?.type;
  return Boolean(
    type && type !== "telephony_dm" && message && isVisibleMessage(message) && isConfirmedMessage(message),
  );
}

export function canDeleteForEveryone({
  message,
  currentUserId,
  canDeleteMessagesForEveryone,
}: MessageMenuFacts): boolean {
  if (!message || !isVisibleMessage(message) || isUnsentMessage(message)) return false;
  return message.capabilities?.can_delete ?? (message.sender_id === currentUserId || canDeleteMessagesForEveryone);
}

function messageCopyText(message: Message): string {
  const text = stripCitations(messageText(message) || message.transcript_text || "");
  return text.trim() ? text : "";
}

/** The web address in a text, when it has exactly one. */
function soleLinkOf(text: string): string {
  // Brackets belong to an address only in pairs; a lone one closes the Markdown link or the remark around it.
  const found = text.match(/https?:\/\/(?:[^\s<>()[\]"`]|\([^\s<>()]*\))+/gi) ?? [];
  const [link = "", ...others] = new Set(found.map((address) => address.replace(/[.,!?;:]+$/, "")));
  return others.length === 0 ? link : "";
}

function when(condition: unknown, item: MessageMenuItem): MessageMenuItem[] {
  return condition ? [item] : [];
}
