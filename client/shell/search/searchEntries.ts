import { markdownPlainText, previewSource } from "../../core/messageText/plainTextRules.ts";
import { avatarKindOf, conversationAvatarSrc, userAvatarSrc } from "../../conversations/display/conversationAvatars.ts";
import {
  authorName,
  contactDisplayName,
  conversationSubtitle,
  conversationTitle,
} from "../../conversations/display/conversationTexts.ts";
import {
  foldText,
  layoutTolerantQueryVariants,
  matchesLayoutTolerantQuery,
  searchWords,
} from "../../conversations/display/layoutTolerantQuery.ts";
import type { UserFacts } from "../../conversations/display/userFacts.ts";
import { isSuspended } from "../../conversations/list/conversationList.ts";
import { matchesSidebarQuery, searchedTextsOf } from "../../conversations/list/sidebarFilterRules.ts";
import type { ChatTarget } from "../../conversations/opening/openingHandlers.ts";
import type { serviceQueues } from "../../conversations/serviceQueues/serviceQueues.ts";
import { countOf } from "../../look/plural.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import type { FoundServiceSpace, FoundUser, MessageSearchHit } from "../../records/search.ts";
import { personName } from "../../records/user.ts";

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
  readonly me: UserFacts;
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

export function searchIndexOf(chats: readonly ConversationSummary[], me: UserFacts): SearchIndex {
  const directChats = new Map<string | undefined, ConversationSummary>();
  for (const chat of chats) if (chat.type === "dm" && !chat.space_link_id) directChats.set(chat.peer_user_id, chat);
  const contacts = Object.values(me.contacts)
    .filter((contact) => contact !== undefined)
    .map((contact) => ({ userId: contact.contact_user_id, label: personLabel(contact) }));
  return { me, chats, contacts, directChats };
}

/** The nearest names first, and everybody once. It words no more than it shows. */
export function localSearchResults(query: string, index: SearchIndex, found: FoundPeople): SearchResultEntry[] {
  const entries = new Map<string, SearchResultEntry>();
  for (const { key, describe } of [...matches(query, index, found)].sort((a, b) => a.distance - b.distance)) {
    if (!entries.has(key)) entries.set(key, { key, ...describe() });
    if (entries.size === SIDEBAR_MEMBER_SEARCH_LIMIT) break;
  }
  return [...entries.values()];
}

export function messageEntry(
  hit: MessageSearchHit,
  chat: ConversationSummary | undefined,
  me: UserFacts,
  ownAvatarSrc: string | undefined,
): SearchResultEntry {
  const chatTitle = chat ? conversationTitle(chat, me) : hit.conversation_title || "Диалог";
  const label = hit.discussion ? hit.conversation_title || "Комментарии" : chatTitle;
  const name = authorName(hit, chat, me) || "Сообщение";
  const isOwn = hit.sender_id === me.userId;
  const avatarSrc = isOwn ? ownAvatarSrc : userAvatarSrc({ avatar_url: hit.sender_avatar_url }, me);
  const showsOwnFace = isOwn && chat?.type === "dm";
  const discussion = hit.discussion ?? chat?.discussion;
  return {
    key: `message:${hit.message_id}`,
    opens: { conversationId: hit.conversation_id, messageId: hit.message_id, discussion },
    label,
    subtitle: previewSource(hit.snippet),
    avatarKind: chat ? avatarKindOf(chat, me) : (hit.conversation_type ?? "group"),
    avatarSrc: showsOwnFace ? ownAvatarSrc : chat && conversationAvatarSrc(chat, me),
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
  me: UserFacts,
  { queuesBySpace }: Pick<ReturnType<typeof serviceQueues.initial>, "queuesBySpace">,
): SearchResultEntry[] {
  const variants = layoutTolerantQueryVariants(query);
  const own = me.spaces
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
          avatarSrc: userAvatarSrc(service, me),
          badge: "Клиентский сервис",
        }
      : [];
  });
}

export function personLabel(person: Omit<FoundUser, "user_id">): string {
  return personName(person) || person.phone_hint || UNNAMED;
}

interface Match {
  key: string;
  distance: number;
  describe(): Omit<SearchResultEntry, "key">;
}

/** What the device knows comes first, so that the server's answers, which are later, push nothing equally near down. */
function* matches(
  query: string,
  { me, chats, contacts, directChats }: SearchIndex,
  { members, users }: FoundPeople,
): Generator<Match> {
  const variants = layoutTolerantQueryVariants(query);
  const distanceOf = distanceFrom(variants);

  function person(userId: string, label: string, subtitle: string, found?: FoundUser): Match {
    // Whom the server has found, it knows by more than the name.
    const distance = Math.min(distanceOf(searchWords(label)), found ? INSIDE : ELSEWHERE);
    const describe = () => {
      const chat = directChats.get(userId);
      const avatarSrc = found ? userAvatarSrc(found, me) : chat && conversationAvatarSrc(chat, me);
      const opens = chat ? { conversationId: chat.id } : { userId };
      return { opens, label: contactDisplayName(me, userId, label), subtitle, avatarKind: "dm", avatarSrc };
    };
    return { key: personKey(userId), distance, describe };
  }

  for (const { userId, label } of contacts) {
    if (matchesLayoutTolerantQuery(label, variants)) yield person(userId, label, "Контакт");
  }
  for (const chat of chats) {
    const isDouble = chat.space_link_id && directChats.has(chat.peer_user_id);
    if (isDouble || !matchesSidebarQuery(chat, variants, me)) continue;
    const distance = distanceOf(searchedTextsOf(chat, me).name);
    const lastMessage = chat.last_message_preview ?? "";
    yield {
      key: chat.type === "dm" && chat.peer_user_id ? personKey(chat.peer_user_id) : `chat:${chat.id}`,
      distance,
      describe: () => ({
        opens: { conversationId: chat.id, discussion: chat.discussion },
        label: conversationTitle(chat, me),
        // Nobody would see why the chat was found.
        subtitle:
          distance === ELSEWHERE && matchesLayoutTolerantQuery(lastMessage, variants)
            ? fromFound(markdownPlainText(lastMessage), variants)
            : conversationSubtitle(chat, me),
        avatarKind: avatarKindOf(chat, me),
        avatarSrc: conversationAvatarSrc(chat, me),
        isThread: chat.discussion?.is_thread,
      }),
    };
  }
  for (const member of members) {
    const subtitle = `Участник пространства ${member.space_title ?? ""}`.trim();
    yield person(member.user_id, personLabel(member), subtitle, member);
  }
  for (const user of users) yield person(user.user_id, personLabel(user), user.phone_hint || UNNAMED, user);
}

/** A row has one line, in which what was found may not fit behind all that stands before it. */
function fromFound(text: string, variants: readonly string[]): string {
  const searched = foldText(text);
  // The words may stand apart.
  const found = [...variants, ...variants.join(" ").split(" ")].find((part) => searched.includes(part)) ?? "";
  const start = text.lastIndexOf(" ", searched.indexOf(found) - LEAD_LENGTH) + 1;
  return start > 0 ? `…${text.slice(start)}` : text;
}

const LEAD_LENGTH = 10;
const INSIDE = 2;
const ELSEWHERE = 3;

/** 0 for a name that begins with what was typed, 1 where each typed word begins one of the name's. */
function distanceFrom(variants: readonly string[]): (name: readonly string[]) => number {
  const typed = variants.map(searchWords);
  return (name) => {
    // The last word may still be on its way.
    const begins = (words: readonly string[]) =>
      words.every((word, place) => (place < words.length - 1 ? name[place] === word : name[place]?.startsWith(word)));
    if (typed.some(begins)) return 0;
    if (typed.some((words) => words.every((word) => name.some((part) => part.startsWith(word))))) return 1;
    return typed.some((words) => words.every((word) => name.some((part) => part.includes(word)))) ? INSIDE : ELSEWHERE;
  };
}

function personKey(userId: string): string {
  return `contact:${userId}`;
}
