import { previewSource } from "../../core/messageText/plainTextRules.ts";
import { avatarKindOf, conversationAvatarSrc, userAvatarSrc } from "../../conversations/display/conversationAvatars.ts";
import {
  authorName,
  contactDisplayName,
  conversationSubtitle,
  conversationTitle,
} from "../../conversations/display/conversationTexts.ts";
import {
  layoutTolerantQueryVariants,
  matchesLayoutTolerantQuery,
} from "../../conversations/display/layoutTolerantQuery.ts";
import type { Viewer } from "../../conversations/display/viewer.ts";
import { isSuspended } from "../../conversations/list/conversationList.ts";
import { matchesSidebarQuery } from "../../conversations/list/sidebarFilterRules.ts";
import type { ChatTarget } from "../../conversations/opening/openingHandlers.ts";
import type { serviceQueues } from "../../conversations/serviceQueues/serviceQueues.ts";
import { countOf } from "../../look/plural.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import type { FoundServiceSpace, FoundUser, ThreadSearchHit } from "../../records/search.ts";
import { personName, shownPhoneHint } from "../../records/user.ts";

export interface SearchResultEntry {
  key: string;
  /** A person with whom there is no chat yet is named by id. */
  opens: ChatTarget | { userId: string } | { serviceSpaceId: string };
  label: string;
  subtitle: string;
  avatarKind: string;
  avatarSrc: string | undefined;
  /** Whose initials stand for a missing picture, when not the label's. */
  avatarTitle?: string;
  isThread?: boolean;
  /** What kind of thing it is, where the label does not tell. */
  badge?: string;
  /** Of a message, where the label does not name them already. */
  author?: { name: string; avatarSrc: string | undefined };
  time?: string;
}

/** What the device knows, laid out once for all keystrokes of a search. */
export interface SearchIndex {
  readonly viewer: Viewer;
  readonly chats: readonly ConversationSummary[];
  readonly contacts: readonly { userId: string; label: string }[];
  readonly directChats: ReadonlyMap<string | undefined, ConversationSummary>;
}

/** Whom the server has found. */
export interface FoundPeople {
  members: readonly FoundUser[];
  /** By phone number, then by name. */
  users: readonly FoundUser[];
}

export const SIDEBAR_MEMBER_SEARCH_LIMIT = 50;
export const SERVICE_LIMIT = 6;

const UNNAMED = "Контакт из Велмо";

export function searchIndexOf(chats: readonly ConversationSummary[], viewer: Viewer): SearchIndex {
  const directChats = new Map<string | undefined, ConversationSummary>();
  for (const chat of chats) if (chat.type === "dm" && !chat.space_link_id) directChats.set(chat.peer_user_id, chat);
  const contacts = Object.values(viewer.contacts)
    .filter((contact) => contact !== undefined)
    .map((contact) => ({ userId: contact.contact_user_id, label: personLabel(contact) }));
  return { viewer, chats, contacts, directChats };
}

/** People first, each once; then the chats, without the direct ones of those people. It looks no further than it shows. */
export function localSearchResults(query: string, index: SearchIndex, found: FoundPeople): SearchResultEntry[] {
  const entries = new Map<string, SearchResultEntry>();
  for (const entry of matches(query, index, found, (userId) => entries.has(personKey(userId)))) {
    if (!entries.has(entry.key)) entries.set(entry.key, entry);
    if (entries.size === SIDEBAR_MEMBER_SEARCH_LIMIT) break;
  }
  return [...entries.values()];
}

export function messageEntry(
  hit: ThreadSearchHit,
  chat: ConversationSummary | undefined,
  viewer: Viewer,
  ownAvatarSrc: string | undefined,
): SearchResultEntry {
  const chatTitle = chat ? conversationTitle(chat, viewer) : hit.conversation_title || "Диалог";
  const label = hit.discussion ? hit.conversation_title || "Комментарии" : chatTitle;
  const name = authorName(hit, chat, viewer) || "Сообщение";
  const isOwn = hit.sender_id === viewer.userId;
  const avatarSrc = isOwn ? ownAvatarSrc : userAvatarSrc({ avatar_url: hit.sender_avatar_url }, viewer);
  const showsOwnFace = isOwn && chat?.type === "dm";
  const discussion = hit.discussion ?? chat?.discussion;
  return {
    key: `message:${hit.message_id}`,
    opens: { conversationId: hit.conversation_id, messageId: hit.message_id, discussion },
    label,
    subtitle: previewSource(hit.snippet),
    avatarKind: chat ? avatarKindOf(chat, viewer) : (hit.conversation_type ?? "group"),
    avatarSrc: showsOwnFace ? ownAvatarSrc : chat && conversationAvatarSrc(chat, viewer),
    avatarTitle: showsOwnFace ? name : undefined,
    isThread: discussion?.is_thread,
    author: name === label ? undefined : { name, avatarSrc },
    time: hit.created_at,
  };
}

/** The server's findings, then those of the user's own spaces that it has left out. */
export function publicServiceResults(
  query: string,
  found: readonly FoundServiceSpace[],
  viewer: Viewer,
  { queuesBySpace }: Pick<ReturnType<typeof serviceQueues.initial>, "queuesBySpace">,
): SearchResultEntry[] {
  const variants = layoutTolerantQueryVariants(query);
  const own = viewer.spaces
    .filter((space) => space.public_service_enabled && !isSuspended(space))
    .filter(({ title, description }) => matchesLayoutTolerantQuery(`${title} ${description ?? ""}`, variants))
    .map((space) => ({
      ...space,
      space_id: space.id,
      public_queue_count: queuesBySpace[space.id]?.filter((queue) => queue.public_enabled).length,
    }));
  const bySpace = new Map([...own, ...found].map((service) => [service.space_id, service]));
  const order = new Set([...found, ...own].map(({ space_id }) => space_id));
  return [...order].slice(0, SERVICE_LIMIT).flatMap((id) => {
    const service = bySpace.get(id);
    return service
      ? {
          key: `public-service-space:${id}`,
          opens: { serviceSpaceId: id },
          label: service.title,
          subtitle:
            service.description ||
            countOf(service.public_queue_count ?? 0, ["направление", "направления", "направлений"]),
          avatarKind: "space",
          avatarSrc: userAvatarSrc(service, viewer),
          badge: "Клиентский сервис",
        }
      : [];
  });
}

export function personLabel(person: Omit<FoundUser, "user_id">): string {
  return personName(person) || person.phone_hint || UNNAMED;
}

function* matches(
  query: string,
  { viewer, chats, contacts, directChats }: SearchIndex,
  { members, users }: FoundPeople,
  isListed: (userId: string | undefined) => boolean,
): Generator<SearchResultEntry> {
  const variants = layoutTolerantQueryVariants(query);

  function person(userId: string, label: string, subtitle: string, found?: FoundUser): SearchResultEntry {
    const chat = directChats.get(userId);
    const avatarSrc = found ? userAvatarSrc(found, viewer) : chat && conversationAvatarSrc(chat, viewer);
    const opens = chat ? { conversationId: chat.id } : { userId };
    const name = contactDisplayName(viewer, userId, label);
    return { key: personKey(userId), opens, label: name, subtitle, avatarKind: "dm", avatarSrc };
  }

  for (const { userId, label } of contacts) {
    if (matchesLayoutTolerantQuery(label, variants)) yield person(userId, label, "Контакт");
  }
  for (const member of members) {
    const subtitle = `Участник пространства ${member.space_title ?? ""}`.trim();
    yield person(member.user_id, personLabel(member), subtitle, member);
  }
  for (const user of users)
    yield person(user.user_id, personLabel(user), shownPhoneHint(user.phone_hint) || UNNAMED, user);
  for (const chat of chats) {
    if (!matchesSidebarQuery(chat, variants, viewer) || (chat.type === "dm" && isListed(chat.peer_user_id))) continue;
    yield {
      key: `chat:${chat.id}`,
      opens: { conversationId: chat.id, discussion: chat.discussion },
      label: conversationTitle(chat, viewer),
      subtitle: conversationSubtitle(chat, viewer),
      avatarKind: avatarKindOf(chat, viewer),
      avatarSrc: conversationAvatarSrc(chat, viewer),
      isThread: chat.discussion?.is_thread,
    };
  }
}

function personKey(userId: string | undefined): string {
  return `contact:${userId}`;
}
