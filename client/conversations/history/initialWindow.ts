import { hasErrorStatus } from "../../core/requests/ApiRequestError.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import type { HistoryCursor, MessagePage } from "../../records/message.ts";
import { hasUnread, holdsMessage, unreadBoundaryOf } from "./historyWindow.ts";
import type { WindowKind } from "./openConversation.ts";

/** Which part of a chat's history is wanted. With neither field it is the newest. */
export interface HistoryIntent {
  readonly ensureMessageId?: string;
  readonly ensureUnreadBoundary?: boolean;
}

export interface InitialHistoryWindow {
  readonly page: MessagePage;
  readonly kind: WindowKind;
  /** The message that an "around" page is around. */
  readonly targetMessageId?: string;
  /** The first unread message, when the page bears it out. */
  readonly confirmedUnreadMessageId?: string;
  /** The first unread message that the list named and the server no longer has. */
  readonly staleUnreadMessageId?: string;
}

/** An empty place asks for the server's plain page, which says where the unread messages begin. */
export type FetchPage = (place: { aroundMessageId?: string; mode?: "initial" }) => Promise<MessagePage>;

export const HISTORY_PAGE_SIZE = 100;

/** A message that is gone is no failure: the newest messages are shown in its place. */
export async function fetchInitialHistoryWindow(
  fetchPage: FetchPage,
  chat: ConversationSummary | undefined,
  { ensureMessageId, ensureUnreadBoundary }: HistoryIntent,
): Promise<InitialHistoryWindow> {
  const tail = async (): Promise<InitialHistoryWindow> => ({
    kind: "tail",
    page: await fetchPage({ mode: "initial" }),
  });

  async function around(targetMessageId: string): Promise<InitialHistoryWindow | null> {
    try {
      return { kind: "around", targetMessageId, page: await fetchPage({ aroundMessageId: targetMessageId }) };
    } catch (error) {
      if (hasErrorStatus(error, 404)) return null;
      throw error;
    }
  }

  if (ensureMessageId) return (await around(ensureMessageId)) ?? tail();
  if (!ensureUnreadBoundary || !hasUnread(chat)) return tail();

  const knownId = unreadBoundaryOf(chat);
  const plain = knownId ? null : await fetchPage({});
  const unreadId = knownId || plain?.oldest_unread_message_id;
  if (!unreadId) return tail();
  if (plain && holdsMessage(plain.messages ?? [], unreadId)) {
    return { kind: "tail", page: plain, confirmedUnreadMessageId: unreadId };
  }

  const found = await around(unreadId);
  if (!found) return { ...(await tail()), staleUnreadMessageId: unreadId };
  const trustsList = chat?.manually_unread || (knownId && holdsMessage(found.page.messages ?? [], knownId));
  return { ...found, confirmedUnreadMessageId: (!trustsList && found.page.oldest_unread_message_id) || unreadId };
}

/** Two loads with one key ask for the same, so one can serve both. */
export function historyIntentKey(conversationId: string, chat: ConversationSummary | undefined, intent: HistoryIntent) {
  const wantsUnread = intent.ensureUnreadBoundary && hasUnread(chat);
  const aroundId = intent.ensureMessageId || (wantsUnread && unreadBoundaryOf(chat));
  return `${conversationId}:${aroundId ? `around:${aroundId}` : wantsUnread ? "unread" : "tail"}`;
}

export function cursorFromPage({ next_cursor: next }: MessagePage): HistoryCursor | null {
  return next?.before_id ? { beforeId: next.before_id, beforeCreatedAt: next.before_created_at } : null;
}
