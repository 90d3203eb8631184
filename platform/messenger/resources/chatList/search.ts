import { stripCitations } from "../../../../client/core/messageText/citations.ts";
import { unescapeMarkdown } from "../../../../client/core/messageText/markdownParserRules.ts";
import { bodyWithoutSpoilers } from "../../../../client/core/messageText/spoilers.ts";
import { typedText } from "../../../../client/core/messageText/typedText.ts";
import { photoAddress } from "../../accounts/photos.ts";
import { areAcquainted, displayName, personRecord, userById } from "../../accounts/users.ts";
import { conversationTitle } from "../../chats/conversationRecord.ts";
import { discussionBlock } from "../../chats/discussionFields.ts";
import { messagesBefore } from "../../chats/history.ts";
import { listedSeats, reachableSeats, seatIn, type Seat } from "../../chats/membership.ts";
import { namedAuthor } from "../../chats/messageRecord.ts";
import { pageLimit } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import type { Organisation, StoredMessage, User } from "../../organisation.ts";
import { searchForm } from "../../searchForm.ts";
import { timeText } from "../../timeText.ts";
import { canFindAgent } from "../agents/storedAgent.ts";

const SNIPPET_LEAD = 16;
const SNIPPET_LENGTH = 160;
/** Of a word with at least four letters before it: "тарифы" is also meant for "тарифам". */
const ENDING = /(?<=\p{L}{4})(?:[аеиоуыэюя]?[аеиоуыэюяйь]|[аеиоуыэюя][вмх]|[аеиоыя]ми|[оеи]го|[ое]му)$/u;

export function search(messenger: Messenger): void {
  const { organisation } = messenger;

  function findPeople(user: User, query: URLSearchParams, matches: (other: User) => boolean) {
    const found = organisation.users.values().filter((other) => other !== user && !other.isGuest && matches(other));
    return { results: found.take(pageLimit(query, 20)).map(personRecord).toArray() };
  }

  // Strangers are found only by their whole phone number.
  messenger.route("GET /v1/search/users", ({ user, query }) => {
    const words = wordsOf(query);
    const phone = `+${(query.get("q") ?? "").replace(/\D/g, "").replace(/^8(?=\d{10}$)/, "7")}`;
    const isKnown = (other: User) =>
      holdsAll(displayName(other), words) && (other.agent ? canFindAgent : areAcquainted)(organisation, user, other);
    return findPeople(user, query, (other) => other.phone === phone || isKnown(other));
  });

  messenger.route("GET /v1/search/space-members", ({ user, query }) => {
    const words = wordsOf(query);
    const spaces = [...organisation.spaces.values()].filter(({ roles }) => roles.has(user.id));
    const spaceOf = (userId: string) => spaces.find(({ roles }) => roles.has(userId));
    const found = findPeople(user, query, (other) => Boolean(spaceOf(other.id)) && holdsAll(displayName(other), words));
    return { results: found.results.map((member) => ({ ...member, space_title: spaceOf(member.user_id)?.title })) };
  });

  messenger.route("GET /v1/search/messages", ({ user, query }) => {
    const words = wordsOf(query).map((word) => word.replace(ENDING, ""));
    const limit = pageLimit(query, 20);
    const before = Date.parse(query.get("before") ?? "") || undefined;
    const onlyId = query.get("conversation_id");
    const allSeats = query.get("include_discussions") === "true" ? reachableSeats : listedSeats;
    const seats = onlyId ? [seatIn(organisation, onlyId, user.id)] : allSeats(organisation, user);
    const hits = seats.flatMap((seat) =>
      messagesBefore(seat, before)
        .filter((message) => holdsAll(searchedText(message), words))
        .take(limit)
        .map((message) => ({ seat, message }))
        .toArray(),
    );
    hits.sort((one, other) => other.message.createdAt - one.message.createdAt);
    return { results: hits.slice(0, limit).map(({ seat, message }) => hitRecord(organisation, seat, message, words)) };
  });
}

/** A document is remembered by its name. */
function searchedText(message: StoredMessage): string {
  return [unescapeMarkdown(message.body), ...fileNames(message)].join(" ");
}

function fileNames({ attachments }: StoredMessage): string[] {
  return attachments.filter(({ kind }) => kind === "file").map(({ name }) => name);
}

/** Without the signs around them, which a copied name brings along: «ООО "Ладья"», «№4417». */
function wordsOf(query: URLSearchParams): string[] {
  return searchForm(query.get("q") ?? "").match(/[^\s\p{P}№](\S*[^\s\p{P}№])?/gu) ?? [];
}

function holdsAll(text: string, words: string[]): boolean {
  const searched = searchForm(text);
  return words.length > 0 && words.every((word) => searched.includes(word));
}

function hitRecord(organisation: Organisation, seat: Seat, message: StoredMessage, [firstWord = ""]: string[]) {
  const sender = userById(organisation, message.senderId);
  const unmarked = stripCitations(bodyWithoutSpoilers(message)).replace(/^[-:| ]+$|(?<!\\)[*`~|]/gm, "");
  const text = [typedText(unmarked), ...fileNames(message)].join(" ").trim().replace(/\s+/g, " ");
  const start = text.lastIndexOf(" ", searchForm(text).indexOf(firstWord) - SNIPPET_LEAD) + 1;
  return {
    message_id: message.id,
    conversation_id: seat.conversation.id,
    conversation_type: seat.conversation.type,
    conversation_title: conversationTitle(seat),
    discussion: discussionBlock(seat.conversation),
    ...namedAuthor(organisation, message),
    sender_avatar_url: message.signedByChannel ? undefined : photoAddress("users", sender),
    snippet: `${start > 0 ? "…" : ""}${text.slice(start, start + SNIPPET_LENGTH)}`,
    created_at: timeText(message.createdAt),
  };
}
