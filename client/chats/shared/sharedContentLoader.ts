import { createStore, type StoreApi } from "zustand";
import { presentThreadMessages } from "../../conversations/history/presentMessages.ts";
import { apiGetSharedContentCounts } from "../../core/endpoints/conversations.ts";
import { apiListMessages } from "../../core/endpoints/messages.ts";
import type { Message, MessagePage } from "../../records/message.ts";
import { isSameRecord } from "../../records/sameRecord.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin } from "../../session/login.ts";
import { collectSharedContent, sharedItemsOf, type SharedTab } from "./collectSharedContent.ts";
import { followMessages } from "./messageNews.ts";
import { serverCount, type SharedContentState } from "./sharedContentState.ts";

export interface SharedContentLoader {
  readonly store: StoreApi<SharedContentState>;
  /** Returns the end, which cancels what is on its way. */
  start(): () => void;
  selectTab(tab: SharedTab | null): void;
  /** Also tries again what has failed. */
  loadMore(): void;
}

const SHARED_CONTENT_PAGE_LIMIT = 40;
const HISTORY_PAGE = 100;

/**
 * The server only counts what was shared in a chat. The items come from its history, which is read backwards until
 * the tab that the user looks at is full. Without a chat there is nothing, and nothing is asked.
 */
export function createSharedContentLoader(app: AppRuntime, conversationId: string): SharedContentLoader {
  const store = createStore<SharedContentState>(() => ({
    items: collectSharedContent([]),
    counts: conversationId ? null : { media: 0, files: 0, links: 0 },
    wanted: null,
    exhausted: !conversationId,
    readingHistory: false,
    historyError: "",
    countsError: "",
  }));
  const { getState: get, setState: set } = store;
  const loaded = new Map<string, Message>();
  /** Newer than any page that may be on its way. */
  const live = new Map<string, Message>();
  const hiddenIds = new Set<string>();
  let cursor: MessagePage["next_cursor"];
  let counting = new AbortController();
  let reading = new AbortController();

  function collect() {
    // The thread may hold older ones, which wait for their page: nobody would see what is missing in between.
    const reachedTime = cursor?.before_created_at ?? "";
    const messages = [...loaded.values(), ...live.values()].filter(
      ({ id, created_at }) => created_at >= reachedTime && !hiddenIds.has(id),
    );
    set({ items: collectSharedContent(messages) });
  }

  async function count() {
    counting.abort();
    const { signal } = (counting = new AbortController());
    const login = currentLogin(app);
    if (!login) return;
    set({ countsError: "" });
    try {
      const counts = await apiGetSharedContentCounts(login.accessToken, conversationId, signal);
      if (signal.aborted) return;
      set({ counts });
      if (!get().readingHistory) void fillTab();
    } catch (error) {
      if (signal.aborted) return;
      console.warn("Failed to count shared content", error);
      set({ countsError: "Не удалось загрузить количество материалов." });
    }
  }

  function needsPage(): boolean {
    const { wanted, counts, items, exhausted } = get();
    if (!wanted || !counts || exhausted) return false;
    const goal = Math.min(wanted.limit, serverCount(counts, wanted.tab));
    // What the thread holds may be from the middle of the history.
    return goal > 0 && (!cursor || items[wanted.tab].length < goal);
  }

  async function fillTab() {
    reading.abort();
    const { signal } = (reading = new AbortController());
    set({ readingHistory: needsPage(), historyError: "" });
    try {
      while (needsPage()) await readPage(signal);
    } catch (error) {
      if (signal.aborted) return;
      console.warn("Failed to load shared content", error);
      set({ historyError: "Не удалось загрузить материалы. Попробуйте ещё раз." });
    }
    if (!signal.aborted) set({ readingHistory: false });
  }

  async function readPage(signal: AbortSignal) {
    const login = currentLogin(app);
    if (!login) throw new Error("Nobody is signed in");
    const before = cursor && { beforeId: cursor.before_id ?? "", beforeCreatedAt: cursor.before_created_at };
    const page = await apiListMessages(login.accessToken, conversationId, HISTORY_PAGE, before, {
      fresh: true,
      signal,
    });
    signal.throwIfAborted();
    if (cursor && isSameRecord(page.next_cursor, cursor)) throw new Error("The cursor of the history does not advance");
    for (const message of presentThreadMessages(app, page.messages)) {
      if (sharedItemsOf(message).length > 0) loaded.set(message.id, message);
    }
    cursor = page.next_cursor;
    collect();
    set({ exhausted: !cursor });
  }

  /** Tells whether any of them shares something else than before. Reactions and read marks change nothing here. */
  function takeLive(messages: readonly Message[]): boolean {
    let changed = false;
    for (const message of messages) {
      const held = live.get(message.id) ?? loaded.get(message.id);
      live.set(message.id, message);
      changed ||= held !== message && messageContentSignature(held) !== messageContentSignature(message);
    }
    if (changed) collect();
    return changed;
  }

  function start() {
    let started = false;
    const unfollow = followMessages(app, {
      conversationId,
      onMessages(messages) {
        // Also a deleted message that no page has brought yet was among the counted ones.
        const changed = takeLive(messages) || messages.some(({ deleted_for_all }) => deleted_for_all);
        if (changed && started) void count();
      },
      onHidden(ids) {
        for (const id of ids) hiddenIds.add(id);
        collect();
        void count();
      },
      onCleared() {
        reading.abort();
        loaded.clear();
        live.clear();
        collect();
        set({ exhausted: true, readingHistory: false, historyError: "" });
        void count();
      },
      onReconnected() {
        if (get().countsError || get().historyError) void count();
      },
    });
    started = true;
    void count();
    return () => {
      unfollow();
      counting.abort();
      reading.abort();
    };
  }

  return {
    store,
    start: conversationId ? start : () => () => {},
    selectTab(tab) {
      if (tab === get().wanted?.tab) return;
      set({ wanted: tab && { tab, limit: SHARED_CONTENT_PAGE_LIMIT } });
      void fillTab();
    },
    loadMore() {
      const { wanted, items, countsError } = get();
      if (countsError) void count();
      if (!wanted) return;
      const limit = Math.max(wanted.limit, items[wanted.tab].length + SHARED_CONTENT_PAGE_LIMIT);
      set({ wanted: { ...wanted, limit } });
      void fillTab();
    },
  };
}

function messageContentSignature(message: Message | undefined): string {
  const items = message ? sharedItemsOf(message) : [];
  return JSON.stringify(items.map((item) => (item.kind === "link" ? item.url : item.attachment)));
}
