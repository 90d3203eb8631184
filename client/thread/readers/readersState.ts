import { apiListMessageReaders } from "../../core/endpoints/messages.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import type { Message } from "../../records/message.ts";
import type { MessageReader } from "../../records/messageReaders.ts";
import { useSlice } from "../../runtime/context.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";
import { currentLogin } from "../../session/login.ts";

export interface Readers {
  readonly readers: readonly MessageReader[];
  readonly readCount: number;
  /** The message's own count when these were asked for. With another one they are stale. */
  readonly sourceReadCount: number;
  /** Empty after the last page. */
  readonly nextCursor: string;
  /** The page that is on its way or has failed; the first one has the empty cursor. */
  readonly request: { readonly cursor: string; readonly error?: string } | null;
}

const PAGE_SIZE = 50;

/** Who has read which message, for one chat at a time. */
export const messageReaders = defineSlice("messageReaders", "account", () => ({
  conversationId: "",
  byMessage: {} as Readonly<Record<string, Readers>>,
}));

export function useKnownReaders(messageId: string, count: number): readonly MessageReader[] | undefined {
  const held = useSlice(messageReaders, (state) => state.byMessage[messageId]);
  return held?.sourceReadCount === count ? held.readers : undefined;
}

/** Asks the server unless it has answered for this count. */
export function showReaders(app: AppRuntime, message: Message, count: number): void {
  const held = app.slice(messageReaders).get().byMessage[message.id];
  if (held?.sourceReadCount !== count || held.request?.error) void loadReadersPage(app, message, count, "");
}

/** The readers that are held stay on screen until the page has come. */
export async function loadReadersPage(app: AppRuntime, message: Message, count: number, cursor: string) {
  const login = currentLogin(app);
  if (!login) return;
  const slice = app.slice(messageReaders);
  const { id, conversation_id: conversationId } = message;
  if (slice.get().conversationId !== conversationId) slice.set({ conversationId, byMessage: {} });
  const hold = (readers: Readers) => slice.set(({ byMessage }) => ({ byMessage: { ...byMessage, [id]: readers } }));
  const before = slice.get().byMessage[id];
  const asked: Readers = {
    readers: before?.readers ?? [],
    readCount: cursor && before ? before.readCount : count,
    sourceReadCount: count,
    nextCursor: cursor,
    request: { cursor },
  };
  hold(asked);
  const isLatest = () => slice.get().byMessage[id] === asked;
  try {
    const page = await apiListMessageReaders(login.accessToken, conversationId, id, {
      limit: PAGE_SIZE,
      cursor: cursor || undefined,
    });
    if (!isLatest()) return;
    hold({
      ...asked,
      readers: mergeReaders(cursor ? asked.readers : [], page.readers ?? []),
      readCount: page.read_count ?? count,
      nextCursor: page.next_cursor ?? "",
      request: null,
    });
  } catch (error) {
    if (isLatest())
      hold({ ...asked, request: { cursor, error: describeFailure(error, "Не удалось загрузить список") } });
  }
}

/** Someone who reads while the pages are fetched shifts them, so a page may repeat a reader. */
function mergeReaders(held: readonly MessageReader[], page: readonly MessageReader[]): MessageReader[] {
  const known = new Set(held.map((reader) => reader.user_id));
  return [...held, ...page.filter((reader) => !known.has(reader.user_id))];
}
