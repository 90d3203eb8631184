import type { ConversationSummary } from "../../records/conversation.ts";
import { isUnsentMessage, type HistoryCursor, type Message } from "../../records/message.ts";
import { isSameMessage } from "../messages/messageMerge.ts";
import { compareMessages, sortUniqueMessages } from "../messages/messageOrder.ts";
import { keepIfSame, keepListIfSame } from "../../records/sameRecord.ts";
import type { WindowKind } from "./openConversation.ts";

/** Messages that follow each other without a gap, and where the page before them starts. */
export interface Stretch {
  readonly messages: readonly Message[];
  readonly cursor: HistoryCursor | null;
}

/** What is kept of a chat so that it opens without waiting. */
export interface HistoryWindow {
  readonly conversationId: string;
  readonly kind: WindowKind;
  readonly targetMessageId?: string;
  readonly messages: readonly Message[];
  readonly olderCursor: HistoryCursor | null;
  /** Of a tail window: it is current while this is the chat's last message. */
  readonly lastMessageId: string;
  readonly accessedAt: number;
}

export interface CachedWindowPick {
  /** The message to open at; none for the bottom. */
  readonly messageId?: string;
  /** The window is behind the chat, and only fills the time until the server answers. */
  readonly provisional: boolean;
}

export const THREAD_CACHE_WINDOW_MESSAGES = 80;

/** Cuts a stretch to the size of the cache: its end, or the part around a target. Unsent messages always stay. */
export function buildHistoryWindow(
  source: Stretch & Pick<HistoryWindow, "conversationId" | "kind" | "targetMessageId" | "accessedAt">,
): HistoryWindow {
  const { conversationId, kind, accessedAt, messages: all } = source;
  const targetMessageId = kind === "around" ? source.targetMessageId : undefined;
  const lastStart = Math.max(all.length - THREAD_CACHE_WINDOW_MESSAGES, 0);
  const target = targetMessageId ? all.findIndex(({ id }) => id === targetMessageId) : -1;
  const centred = target - Math.floor((THREAD_CACHE_WINDOW_MESSAGES - 1) / 2);
  const start = target < 0 ? lastStart : Math.min(Math.max(centred, 0), lastStart);
  const end = start + THREAD_CACHE_WINDOW_MESSAGES;
  const cut = all.slice(start, end);
  const messages = [...all.slice(0, start).filter(isUnsentMessage), ...cut, ...all.slice(end).filter(isUnsentMessage)];
  return {
    conversationId,
    kind,
    targetMessageId,
    messages,
    olderCursor: start === 0 ? source.cursor : olderPageCursor(cut.find(isSent)),
    lastMessageId: kind === "tail" ? (messages.at(-1)?.id ?? "") : "",
    accessedAt,
  };
}

export function olderPageCursor(first: Message | undefined): HistoryCursor | null {
  return first ? { beforeId: first.id, beforeCreatedAt: first.created_at } : null;
}

export function hasUnread(chat: ConversationSummary | undefined): boolean {
  return Boolean(chat?.unread_count || chat?.manually_unread);
}

export function unreadBoundaryOf(chat: ConversationSummary | undefined): string {
  return (hasUnread(chat) && chat?.oldest_unread_message_id?.trim()) || "";
}

export function holdsMessage(messages: readonly Message[], id: string | null | undefined): boolean {
  return Boolean(id && messages.findLast((message) => message.id === id));
}

/** Whether nothing of the chat lies beyond these messages, as far as its list entry knows. */
export function reachesChatEnd(messages: readonly Message[], chat: ConversationSummary | undefined): boolean {
  const sent = messages.filter(isSent);
  if (!chat?.last_message_at || holdsMessage(sent, chat.last_message_id)) return true;
  return (sent.at(-1)?.created_at ?? "") >= chat.last_message_at;
}

/**
 * The same for a page, given the chat's entry at its request and now. A page with messages that the list has never
 * heard of shows that the list is behind, and then nobody knows where the chat ends.
 */
export function pageReachesChatEnd(
  page: readonly Message[],
  before: ConversationSummary | undefined,
  now: ConversationSummary | undefined,
): boolean {
  return reachesChatEnd(page, before) && (page.at(-1)?.created_at ?? "") <= (now?.last_message_at ?? "");
}

/** Where a cached window opens its chat, if it holds the place that the user should see first. */
export function resolveCachedWindowTarget(
  window: HistoryWindow | undefined,
  chat: ConversationSummary | undefined,
  explicitMessageId = "",
): CachedWindowPick | null {
  if (!window || !chat) return null;
  const messageId = explicitMessageId || unreadBoundaryOf(chat);
  if (messageId) return holdsMessage(window.messages, messageId) ? { messageId, provisional: false } : null;
  const isCurrent = window.kind === "tail" && window.lastMessageId === (chat.last_message_id?.trim() ?? "");
  return isCurrent && !hasUnread(chat) ? { provisional: false } : null;
}

export function pickCachedWindowForOpen(
  window: HistoryWindow | undefined,
  chat: ConversationSummary | undefined,
  explicitMessageId = "",
): CachedWindowPick | null {
  const exact = resolveCachedWindowTarget(window, chat, explicitMessageId);
  const newest = window?.messages.at(-1);
  if (exact || !newest) return exact;
  // The user has read on elsewhere: this window would look as if messages had been lost.
  return Date.parse(chat?.read_at ?? "") > Date.parse(newest.created_at) ? null : { provisional: true };
}

/**
 * A fetched page replaces the part of the held stretch that it covers. What lies before or after it stays only where
 * the two touch, since anything else would leave a gap that nobody sees. Unsent messages always stay.
 * Nothing else stays of a stretch from the cache, which has missed whatever happened while the app was closed.
 */
export function mergeHistoryWindow(held: Stretch, page: Stretch & { kind: WindowKind }, isCached = false): Stretch {
  const heldById = new Map(held.messages.map((message) => [message.id, message]));
  const touching = (edge: Message | undefined) => (!isCached && edge && heldById.has(edge.id) ? edge : undefined);
  const first = page.cursor ? touching(page.messages.find(isSent)) : undefined;
  const last = page.kind === "around" ? touching(page.messages.findLast(isSent)) : undefined;

  const sent = held.messages.filter(isSent);
  const older = first ? sent.filter((message) => compareMessages(message, first) < 0) : [];
  const newer = last ? sent.filter((message) => compareMessages(message, last) > 0) : [];
  const unsent = held.messages.filter(
    (message) => isUnsentMessage(message) && !page.messages.some((other) => isSameMessage(other, message)),
  );
  const fetched = page.messages.map((message) => keepIfSame(heldById.get(message.id), message));
  return {
    messages: keepListIfSame(held.messages, sortUniqueMessages([...older, ...fetched, ...newer, ...unsent])),
    cursor: older.length > 0 ? held.cursor : keepIfSame(held.cursor, page.cursor),
  };
}

/** Adds a neighbouring page. A message that is held already stays as it is: it has followed every change. */
export function withNeighbourPage(held: readonly Message[], page: readonly Message[]): readonly Message[] {
  const stays = (message: Message) =>
    isSent(message) || !page.some((other) => isSent(other) && isSameMessage(other, message));
  return keepListIfSame(held, sortUniqueMessages([...page, ...held.filter(stays)]));
}

export function isSent(message: Message): boolean {
  return !isUnsentMessage(message);
}
