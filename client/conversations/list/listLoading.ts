import { CHANNELS_ENABLED } from "../../core/config/buildSettings.ts";
import { apiListConversations } from "../../core/endpoints/conversations.ts";
import { apiListSpaces } from "../../core/endpoints/spaces.ts";
import { hasNewerReadState } from "../../core/reading/readPosition.ts";
import { describeFailure, isNetworkErrorMessage } from "../../core/requests/networkErrors.ts";
import { type ConversationSummary, isConversationSummary } from "../../records/conversation.ts";
import type { Space } from "../../records/space.ts";
import { announce } from "../../runtime/announce.ts";
import { type AppRuntime, defineResource } from "../../runtime/runtime.ts";
import { currentSessionKey } from "../../session/sessionState.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import { openConversation } from "../history/openConversation.ts";
import { type FailureRecord, isTransientRequestError, isWithinRetryAfter, toFailureRecord } from "../loadFailure.ts";
import { trackLoadStatus } from "../loadStatus.ts";
import { clearUnreadAnchor, unreadAnchors } from "../localChatState.ts";
import { currentLogin, isConnected, type Login } from "../../session/login.ts";
import { readAcknowledgements } from "../reading/readAcknowledgements.ts";
import { keepIfSame } from "../../records/sameRecord.ts";
import { soundConversation } from "../../records/soundRecords.ts";
import { conversationList, spaceList } from "./conversationList.ts";
import { type ListChange, listJournal, mergeFetchedList } from "./listJournal.ts";
import { queuedChatIds, spaceFolders } from "../spaceFolders/spaceFolders.ts";

export interface ListLoadOptions {
  /** Past every cache between here and the server. */
  fresh?: boolean;
  /** False lets the open chat go when the server no longer lists it. */
  preserveActiveConversation?: boolean;
}

export interface ListLoadingHandlers {
  /** Always asks the server. Fails only with what will not pass by itself. */
  fetchConversationList(options?: ListLoadOptions): Promise<void>;
  /** Joins a refresh that is running, and holds back for a while after a failure. Never fails: see `listError`. */
  refreshConversationList(options?: ListLoadOptions): Promise<void>;
  /** For a change that a refresh already running may have missed. */
  refreshConversationListAnew(options?: ListLoadOptions): Promise<void>;
  refreshSpaces(): Promise<void>;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    listLoading: ListLoadingHandlers;
  }
  interface Announcements {
    /** The server's list lacks them. It may be older than they are, or empty by mistake. */
    spacesMissing: { spaces: readonly Space[] };
  }
}

export const listLoads = defineResource("listLoads", "account", (app) => ({
  status: trackLoadStatus(app, (conversationListStatus) => app.slice(conversationList).set({ conversationListStatus })),
  listFailure: null as FailureRecord | null,
  flight: null as { sessionKey: string; done: Promise<void> } | null,
  /** When a load last began or ended well. */
  lastListLoadAt: 0,
  /** Who the list was asked for while their session was still being restored. */
  askedAhead: null as Login | null,
  /** The last load began without a socket: what happens between its answer and the socket's opening is in neither. */
  precedesSocket: false,
  begun: 0,
  applied: 0,
}));

export function createListLoadingHandlers(app: AppRuntime): ListLoadingHandlers {
  const list = app.slice(conversationList);

  async function requestList(accessToken: string, fresh: boolean): Promise<ConversationSummary[]> {
    const reply = await apiListConversations(accessToken, { includeThreads: CHANNELS_ENABLED, fresh });
    const fetched = (reply.conversations ?? []).filter(isConversationSummary).map(soundConversation);
    const { byId } = list.get();
    const cameFromCache = !fresh && fetched.some((entry) => hasNewerReadState(byId.get(entry.id), entry));
    return cameFromCache ? requestList(accessToken, true) : fetched;
  }

  /** A local mark lasts only while the server reports it too. */
  function pruneUnreadAnchors(entries: readonly ConversationSummary[]) {
    const markedIds = entries.filter((entry) => entry.manually_unread).map((entry) => entry.id);
    for (const id of markedIds) app.resource(readAcknowledgements).invalidate(id);
    for (const id of Object.keys(unreadAnchors(app))) if (!markedIds.includes(id)) clearUnreadAnchor(app, id);
  }

  function storeList(fetched: ConversationSummary[], changes: readonly ListChange[], keepOpenChat: boolean) {
    const { activeConversationId, activeListEntryId } = app.slice(openConversation).get();
    const { byId } = list.get();
    const entries = mergeFetchedList(fetched, byId, changes);
    // Some chats are told of only by the folder that holds them.
    const listedIds = new Set(entries.map(({ id }) => id));
    const queued = [...app.resource(queuedChatIds).values()].flat();
    for (const id of [...app.slice(spaceFolders).get().foldersByChat.keys(), ...queued]) {
      const held = byId.get(id);
      if (held && !listedIds.has(id)) entries.push(held);
    }
    const openEntry = byId.get(activeConversationId) ?? byId.get(activeListEntryId);
    const openChatIsGone = openEntry && !entries.some((entry) => entry.id === openEntry.id);
    if (openChatIsGone && keepOpenChat) entries.push(openEntry);
    else if (openChatIsGone) app.do.opening.loseConversation(activeConversationId);
    pruneUnreadAnchors(entries);
    app.do.conversations.setConversations(entries);
    list.set({ listLoaded: true, listError: "" });
    if (isNetworkErrorMessage(app.slice(statusLine).get().errorText)) app.do.status.setErrorText("");
  }

  async function fetchConversationList({ fresh = false, preserveActiveConversation = true }: ListLoadOptions = {}) {
    const login = currentLogin(app);
    if (!login) return;
    const loads = app.resource(listLoads);
    const number = ++loads.begun;
    const status = loads.status.begin("list");
    const changesSince = app.resource(listJournal).watch();
    loads.lastListLoadAt = Date.now();
    loads.precedesSocket = !isConnected(app);
    try {
      const fetched = await requestList(login.accessToken, fresh);
      if (!login.isCurrent() || number < loads.applied) return;
      Object.assign(loads, { applied: number, listFailure: null, lastListLoadAt: Date.now() });
      storeList(fetched, changesSince(), preserveActiveConversation);
      status.finish();
    } catch (error) {
      if (!login.isCurrent() || number < loads.applied) return;
      loads.listFailure = toFailureRecord(error, Date.now());
      list.set({ listError: describeFailure(error, "Не удалось загрузить чаты") });
      status.fail(error);
      if (!isTransientRequestError(error)) throw error;
    }
  }

  async function refreshConversationList(options?: ListLoadOptions) {
    const loads = app.resource(listLoads);
    const sessionKey = currentSessionKey(app);
    if (loads.flight?.sessionKey === sessionKey) return loads.flight.done;
    if (isWithinRetryAfter(loads.listFailure, Date.now())) return app.do.realtime.scheduleRefresh("list");
    const done: Promise<void> = fetchConversationList(options)
      .catch((error: unknown) => console.warn("[chats] failed to load the list", error))
      .finally(() => {
        if (loads.flight?.done === done) loads.flight = null;
      });
    loads.flight = { sessionKey, done };
    return done;
  }

  return {
    fetchConversationList,
    refreshConversationList,
    async refreshConversationListAnew(options) {
      await app.resource(listLoads).flight?.done;
      await refreshConversationList(options);
    },
    async refreshSpaces() {
      const login = currentLogin(app);
      // The held spaces stay after a failure; the next poll or start asks again.
      const reply = login && (await apiListSpaces(login.accessToken).catch(() => null));
      const spaces = reply?.spaces;
      if (!spaces || !login?.isCurrent()) return;
      const { spaces: held } = app.slice(spaceList).get();
      const missing = held.filter(({ id }) => !spaces.some((space) => space.id === id));
      app.slice(spaceList).set({ spaces: keepIfSame(held, [...spaces, ...missing]) });
      if (missing.length > 0) announce(app, "spacesMissing", { spaces: missing });
    },
  };
}
