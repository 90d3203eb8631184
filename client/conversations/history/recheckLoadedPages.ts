import { VIRTUALIZED_HISTORY_ENABLED } from "../../core/config/buildSettings.ts";
import { apiListMessages } from "../../core/endpoints/messages.ts";
import { hasErrorStatus } from "../../core/requests/ApiRequestError.ts";
import type { Message } from "../../records/message.ts";
import { keepIfSame } from "../../records/sameRecord.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import type { Login } from "../../session/login.ts";
import { compareMessages } from "../messages/messageOrder.ts";
import { expectHistoryPage } from "../storedHistory/storedHistory.ts";
import { historyJournal } from "./historyJournal.ts";
import { isSent } from "./historyWindow.ts";
import { HISTORY_PAGE_SIZE } from "./initialWindow.ts";
import { openConversation } from "./openConversation.ts";
import { getViewport } from "./threadViewport.ts";
import { acceptPage } from "./windowLoading.ts";

/** Reads the doubted messages of the open chat again, a page at a time, beginning with those nearest to the reader. */
export async function recheckLoadedPages(app: AppRuntime, login: Login, doubtedIds: Set<string>, signal: AbortSignal) {
  const held = () => app.slice(openConversation).get().openWindow.messages.filter(isSent);
  for (;;) {
    const target = nearestDoubted(held(), doubtedIds, getViewport(app)?.messageId);
    if (!target || signal.aborted) return;
    const page = await readAround(app, login, target, signal);
    if (signal.aborted || !login.isCurrent()) return;

    const fetched = new Map(page.map((message) => [message.id, message]));
    const [first = target, last = target] = [page[0], page.at(-1)];
    const isCovered = (message: Message) =>
      message.id === target.id || (compareMessages(message, first) >= 0 && compareMessages(message, last) <= 0);
    app.quietly(() => {
      for (const { id } of held().filter(isCovered)) {
        if (doubtedIds.delete(id) && !fetched.has(id)) app.do.messages.removeMessageLocally(id, target.conversation_id);
      }
      app.do.messages.transformMessages(target.conversation_id, (message) =>
        keepIfSame(message, fetched.get(message.id) ?? message),
      );
    });
  }
}

function nearestDoubted(messages: readonly Message[], doubtedIds: Set<string>, readerId = ""): Message | undefined {
  const place = messages.findIndex(({ id }) => id === readerId);
  const reader = place < 0 ? messages.length : place;
  const above = messages.findLastIndex(({ id }, index) => index < reader && doubtedIds.has(id));
  const below = messages.findIndex(({ id }, index) => index >= reader && doubtedIds.has(id));
  return messages[below < 0 || (above >= 0 && reader - above < below - reader) ? above : below];
}

/** Empty when the message itself is gone. */
async function readAround(app: AppRuntime, login: Login, target: Message, signal: AbortSignal) {
  const { id: aroundMessageId, conversation_id: id } = target;
  const keepPage = VIRTUALIZED_HISTORY_ENABLED && expectHistoryPage(app, id);
  try {
    const { page, replayHistoryJournal } = await app
      .resource(historyJournal)
      .read(id, () =>
        apiListMessages(login.accessToken, id, HISTORY_PAGE_SIZE, null, { aroundMessageId, fresh: true, signal }),
      );
    if (keepPage) void keepPage(page, { kind: "around" });
    return login.isCurrent() ? replayHistoryJournal(acceptPage(app, id, page), false).filter(isSent) : [];
  } catch (error) {
    if (hasErrorStatus(error, 404)) return [];
    throw error;
  }
}
