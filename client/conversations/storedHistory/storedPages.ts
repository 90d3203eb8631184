import { importedPreviewGuard } from "../../core/importedPreviews/ImportedMediaPreviewGuard.ts";
import type { HistoryCursor, Message } from "../../records/message.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin, isConnected } from "../../session/login.ts";
import { historyJournal } from "../history/historyJournal.ts";
import { historyLoads } from "../history/historyLoads.ts";
import type { HistoryWindow, Stretch } from "../history/historyWindow.ts";
import { presentThreadMessages } from "../history/presentMessages.ts";
import type { HistoryRepository } from "./HistoryRepository.ts";
import { withStoredHistory } from "./storedHistory.ts";

/** What follows a place without a gap, in either direction. Undefined when only the server can tell. */
export async function readStoredPage(
  app: AppRuntime,
  conversationId: string,
  direction: "before" | "after",
  { beforeId, beforeCreatedAt }: HistoryCursor,
): Promise<Stretch | undefined> {
  if (!beforeCreatedAt) return undefined;
  const page = await readStored(app, conversationId, false, (history, account) =>
    history.readAdjacent(account, conversationId, [beforeCreatedAt, beforeId], direction),
  );
  return page && (page.messages.length > 0 || (!page.gap && direction === "before")) ? page : undefined;
}

export function readStoredEnd(app: AppRuntime, conversationId: string): Promise<Stretch | undefined> {
  return readStored(app, conversationId, true, (history, account) => history.readEnd(account, conversationId));
}

export function readStoredWindow(app: AppRuntime, conversationId: string): Promise<HistoryWindow | undefined> {
  return readStored(app, conversationId, true, (history, account) => history.readWindow(account, conversationId));
}

/** As the thread shows it, with what has happened while the database was read. */
async function readStored<Found extends { messages: readonly Message[] }>(
  app: AppRuntime,
  conversationId: string,
  reachesEnd: boolean,
  read: (history: HistoryRepository, account: string) => Promise<Found | undefined>,
): Promise<Found | undefined> {
  const { page: found, replayHistoryJournal } = await app
    .resource(historyJournal)
    .read(conversationId, () => withStoredHistory(app, read));
  for (const message of found?.messages ?? []) importedPreviewGuard.observe(message, false);
  return found && { ...found, messages: replayHistoryJournal(presentThreadMessages(app, found.messages), reachesEnd) };
}

/** No event told of what was edited or deleted while the app was closed: the server is asked once the messages show. */
export async function recheckStoredMessages(app: AppRuntime, messages: readonly Message[]): Promise<void> {
  const login = currentLogin(app);
  const loads = app.resource(historyLoads);
  const { account } = app;
  if (!login || !account) return;
  if (!isConnected(app) || loads.window) {
    // The next window that comes has all the others read again.
    loads.hasMissedEvents = true;
    return;
  }
  try {
    const { recheckLoadedPages } = await import("../history/recheckLoadedPages.ts");
    await recheckLoadedPages(app, login, new Set(messages.map(({ id }) => id)), account.signal);
  } catch (error) {
    console.warn("[history] stored messages were not checked with the server", String(error));
    loads.hasMissedEvents = true;
  }
}
