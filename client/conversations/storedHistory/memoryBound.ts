import { boundedSliceAround, jsonByteSize } from "../../records/byteSize.ts";
import type { HistoryCursor, Message } from "../../records/message.ts";
import type { AppRuntime, Effect } from "../../runtime/runtime.ts";
import { type HistoryWindow, isSent, olderPageCursor } from "../history/historyWindow.ts";
import { openConversation } from "../history/openConversation.ts";
import { getViewport } from "../history/threadViewport.ts";
import { sortUniqueMessages } from "../messages/messageOrder.ts";

// What has left the memory is still in the database, so the open chat and the cached ones share one limit.
const MAX_RESIDENT_MESSAGES = 1000;
export const HISTORY_WINDOW_MAX_BYTES = 16 * 1024 * 1024;

/** Those of the cached windows that still fit beside the open chat, chosen in the order given. */
export function trimCachedWindows(app: AppRuntime, windows: readonly HistoryWindow[]): Set<HistoryWindow> {
  const counted = new Set<string>();
  let bytes = 0;
  const take = (messages: readonly Message[]) => {
    const added = messages.filter(({ id }) => !counted.has(id));
    const size = bytes + sizeOf(added);
    if (counted.size + added.length > MAX_RESIDENT_MESSAGES || size > HISTORY_WINDOW_MAX_BYTES) return false;
    for (const { id } of added) counted.add(id);
    bytes = size;
    return true;
  };
  take(app.slice(openConversation).get().openWindow.messages);
  return new Set(windows.filter(({ messages }) => take(messages)));
}

/** Whoever reads on and on keeps what is around them; either end comes back when they go there. */
export const boundOpenWindowEffect: Effect = {
  id: "conversations.boundOpenWindow",
  inputs: (app) => [app.slice(openConversation).get().openWindow.messages],
  run(app) {
    const { openWindow, hasNewerHistory } = app.slice(openConversation).get();
    const bounded = trimOpenWindowToMemoryCap(openWindow.messages, getViewport(app)?.messageId);
    if (!bounded) return;
    const { messages, cursor, losesEnd } = bounded;
    // A page on its way to an end that is gone would leave a gap.
    if (cursor) app.do.paging.cancelOlderPageRequest();
    if (losesEnd) app.do.paging.cancelNewerPageRequest();
    app.do.history.replaceMessages(messages, cursor ?? openWindow.cursor, hasNewerHistory || losesEnd);
  },
};

/** Null when all fit. `cursor` is the new start, if there is one. Unsent messages always stay. */
export function trimOpenWindowToMemoryCap(
  held: readonly Message[],
  readerId: string | undefined,
): { messages: readonly Message[]; cursor: HistoryCursor | null; losesEnd: boolean } | null {
  if (held.length <= MAX_RESIDENT_MESSAGES && sizeOf(held) <= HISTORY_WINDOW_MAX_BYTES) return null;
  const sent = held.filter(isSent);
  const unsent = held.filter((message) => !isSent(message));
  const place = sent.findIndex(({ id }) => id === readerId);
  const kept = boundedSliceAround(
    sent,
    place < 0 ? sent.length - 1 : place,
    Math.max(MAX_RESIDENT_MESSAGES - unsent.length, 1),
    Math.max(HISTORY_WINDOW_MAX_BYTES - sizeOf(unsent), 1),
  );
  if (kept.length === sent.length) return null;
  return {
    messages: sortUniqueMessages([...kept, ...unsent]),
    cursor: kept[0] === sent[0] ? null : olderPageCursor(kept[0]),
    losesEnd: kept.at(-1) !== sent.at(-1),
  };
}

function sizeOf(messages: readonly Message[]): number {
  return messages.reduce((bytes, message) => bytes + jsonByteSize(message), 0);
}
