import { conversationAvatarSrc, userAvatarSrc } from "../../conversations/display/conversationAvatars.ts";
import { conversationSubtitle, conversationTitle } from "../../conversations/display/conversationTexts.ts";
import { layoutTolerantQueryVariants, matchesQueryVariants } from "../../conversations/display/layoutTolerantQuery.ts";
import type { Viewer } from "../../conversations/display/viewer.ts";
import { userDisplayName } from "../../core/userSearch/userLists.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import type { FoundUser, MessageSearchHit } from "../../records/search.ts";

export interface SearchResultEntry {
  key: string;
  opens: { userId: string } | { conversationId: string; messageId?: string };
  label: string;
  subtitle: string;
  avatarKind: string;
  avatarSrc: string | undefined;
  time?: string;
}

const LOCAL_RESULT_LIMIT = 50;

/** The user's own chats first, then the people with whom there is none among them. */
export function localSearchResults(
  query: string,
  chats: readonly ConversationSummary[],
  users: readonly FoundUser[],
  viewer: Viewer,
): SearchResultEntry[] {
  const variants = layoutTolerantQueryVariants(query);
  const matching = chats
    .values()
    .filter((chat) =>
      matchesQueryVariants(`${conversationTitle(chat, viewer)} ${chat.last_message_preview ?? ""}`, variants),
    )
    .take(LOCAL_RESULT_LIMIT)
    .toArray();
  const peers = new Set(matching.map((chat) => chat.type === "dm" && chat.peer_user_id));
  return [
    ...matching.map((chat) => chatEntry(chat, viewer)),
    ...users.filter((user) => !peers.has(user.user_id)).map((user) => userEntry(user, viewer)),
  ].slice(0, LOCAL_RESULT_LIMIT);
}

export function messageEntry(
  hit: MessageSearchHit,
  chat: ConversationSummary | undefined,
  viewer: Viewer,
): SearchResultEntry {
  const label = chat ? conversationTitle(chat, viewer) : hit.conversation_title || "Диалог";
  const sender = hit.sender_label || "Сообщение";
  return {
    key: `message:${hit.message_id}`,
    opens: { conversationId: hit.conversation_id, messageId: hit.message_id },
    label,
    subtitle: sender === label ? hit.snippet : `${sender}: ${hit.snippet}`,
    avatarKind: chat?.type ?? hit.conversation_type ?? "group",
    avatarSrc: chat && conversationAvatarSrc(chat, viewer),
    time: hit.created_at,
  };
}

function chatEntry(chat: ConversationSummary, viewer: Viewer): SearchResultEntry {
  return {
    key: `chat:${chat.id}`,
    opens: { conversationId: chat.id },
    label: conversationTitle(chat, viewer),
    subtitle: conversationSubtitle(chat, viewer),
    avatarKind: chat.type,
    avatarSrc: conversationAvatarSrc(chat, viewer),
  };
}

function userEntry(user: FoundUser, viewer: Viewer): SearchResultEntry {
  return {
    key: `contact:${user.user_id}`,
    opens: { userId: user.user_id },
    label: userDisplayName(user),
    subtitle: user.phone_hint || "Контакт из Велмо",
    avatarKind: "dm",
    avatarSrc: userAvatarSrc(user, viewer),
  };
}
