import { countOf } from "../../look/plural.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import {
  isOwnMessage,
  isSignedByChannel,
  isUnsentMessage,
  type Message,
  type MessagePreview,
} from "../../records/message.ts";
import type { PeerStatus } from "../../records/status.ts";
import { contactNameOf } from "../../session/contacts/contactBook.ts";
import { dmPresenceText } from "./presenceTexts.ts";
import { isExternalServiceChat } from "./serviceChats.ts";
import type { UserFacts } from "./userFacts.ts";

type Chat = ConversationSummary;

const AGENT_UNAVAILABLE = "AI-агент · Недоступен";

export function conversationTitle(chat: Chat, me: UserFacts): string {
  switch (chat.type) {
    case "saved":
      return "Избранное";
    case "dm":
      return contactDisplayName(me, chat.peer_user_id, chat.peer_display_name, chat.peer_phone_hint, chat.id);
    case "telephony_dm":
      return chat.title || chat.peer_phone_hint || "Телефон";
    default:
      return chat.title || `${chat.type} chat`;
  }
}

/** The user's own name for a person wins over the server's; a masked phone number is the last resort. */
export function contactDisplayName(
  me: UserFacts,
  userId: string | undefined,
  displayName?: string,
  phoneHint?: string,
  fallback?: string,
): string {
  const names = [contactNameOf(me.contacts, userId), displayName?.trim()];
  const realName = names.find((name) => name && !isMaskedPhone(name));
  return realName || names.find(Boolean) || phoneHint || fallback || "Пользователь";
}

export function conversationSubtitle(chat: Chat, me: UserFacts, peerStatus?: PeerStatus): string {
  if (chat.type === "saved") return "Сообщения и файлы для себя";
  if (chat.discussion?.is_thread) return inSpace(chat, "Ветка обсуждения");
  if (chat.type === "group") return groupSubtitle(chat, me);
  if (chat.type === "channel") {
    return chat.capabilities?.can_send || chat.role === "owner" ? "Канал · публикации" : "Канал только для чтения";
  }
  if (chat.type === "telephony_dm") return chat.subtitle || chat.peer_phone_hint || "Телефонный контакт";
  return isUnavailableAgent(chat) ? AGENT_UNAVAILABLE : dmPresenceText(chat, peerStatus);
}

export function headerSubtitle(
  chat: Chat | null | undefined,
  me: UserFacts,
  memberCount: number | undefined,
  peerStatus?: PeerStatus,
): string {
  if (!chat) return "Откройте чат слева или начните новый диалог.";
  if (chat.type !== "group") return conversationSubtitle(chat, me, peerStatus);
  if (isExternalServiceChat(chat, me)) return serviceName(chat);
  return memberCount ? participantsCountLabel(memberCount) : "Участники";
}

export function participantsCountLabel(count: number): string {
  return countOf(count, ["участник", "участника", "участников"]);
}

export function formatMessageSender(message: Message, chat: Chat | null | undefined, me: UserFacts): string {
  if (isOwnMessage(message, me.userId)) return "Вы";
  if (isSignedByChannel(message)) return message.display_author?.label ?? "";
  // To a customer, the service speaks with one voice.
  if (chat && isExternalServiceChat(chat, me)) return conversationTitle(chat, me);
  const contactName = contactNameOf(me.contacts, message.sender_id);
  if (contactName && !isMaskedPhone(contactName)) return contactName;
  // The imported past of a chat may have had more people in it.
  const isOfTwo = chat?.type === "dm" && !message.imported_from_provider;
  return isOfTwo ? conversationTitle(chat, me) : message.sender_label || message.sender_id;
}

/** The server's label, or the user's own name for the author. A channel and a service may hide who wrote. */
export function authorName(
  { sender_id, sender_label }: Pick<MessagePreview, "sender_id" | "sender_label">,
  chat: Chat | null | undefined,
  me: UserFacts,
): string | undefined {
  if (chat?.title && sender_id !== me.userId && isExternalServiceChat(chat, me)) return chat.title;
  const isPlain = chat && chat.type !== "channel" && !isExternalServiceChat(chat, me);
  return isPlain && sender_label ? contactDisplayName(me, sender_id, sender_label) : sender_label;
}

export function canSendInConversation(chat: Chat | null | undefined): boolean {
  if (!chat || (chat.type === "dm" && isUnavailableAgent(chat))) return false;
  return chat.capabilities?.can_send ?? (chat.type !== "channel" || chat.role === "owner");
}

/** Posts are written in channels and in the groups of a space. */
export function canPublishInConversation(chat: Chat | null | undefined): boolean {
  if (chat?.type !== "channel" && !(chat?.type === "group" && chat.space_id)) return false;
  return chat.capabilities?.can_send ?? chat.type === "group";
}

/** The server's word counts; without it, one may edit what one has written and sent. */
export function canEditMessage(message: Message, chat: Chat | null | undefined, userId: string): boolean {
  if (message.deleted_for_all) return false;
  if (message.capabilities) return Boolean(message.capabilities.can_edit);
  const hasEditableContent =
    message.body.trim() !== "" || (message.attachments ?? []).some(({ mime_type }) => !mime_type.startsWith("audio/"));
  return (
    ["dm", "group", "saved"].includes(chat?.type ?? "") &&
    message.sender_id === userId &&
    message.content_kind === "message" &&
    !isUnsentMessage(message) &&
    hasEditableContent
  );
}

export function isUnavailableAgent(chat: Chat): boolean {
  return Boolean(chat.peer_is_virtual) && chat.peer_virtual_available === false;
}

export function isMaskedPhone(name: string): boolean {
  return /^\*{3}\d{4}$/.test(name);
}

function groupSubtitle(chat: Chat, me: UserFacts): string {
  if (chat.space_link_kind === "public_profile") return inSpace(chat, "Публичный профиль");
  if (isExternalServiceChat(chat, me)) return serviceName(chat);
  if (chat.space_title) {
    return inSpace(chat, chat.space_group_visibility === "public" ? "Публичная группа" : "Стандартная группа");
  }
  return `Групповой чат · сообщения участников${chat.has_external_members ? " · есть внешние участники" : ""}`;
}

function inSpace({ space_title }: Chat, kind: string): string {
  return space_title ? `Пространство ${space_title} · ${kind}` : kind;
}

function serviceName({ space_title }: Chat): string {
  return space_title ? `Клиентский сервис ${space_title}` : "Клиентский сервис";
}
