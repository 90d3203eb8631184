import { createStore } from "zustand/vanilla";
import { askInBothLayouts } from "../../conversations/display/layoutTolerantQuery.ts";
import { openConversation } from "../../conversations/history/openConversation.ts";
import { threadModes } from "../../conversations/messages/threadModeState.ts";
import { apiSearchMessages } from "../../core/endpoints/search.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import type { MessageSearchHit } from "../../records/search.ts";
import { defineResource, type AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin } from "../../session/login.ts";

export interface ThreadSearchState {
  readonly query: string;
  readonly results: readonly MessageSearchHit[];
  readonly loading: boolean;
  readonly error: string;
  readonly activeIndex: number;
  /** A hit was picked, and the list has made room for its message. */
  readonly collapsed: boolean;
}

const SHORTEST_QUERY = 2;
const PAUSE_MS = 250;
/** The server may know older ones. */
export const MOST_RESULTS = 12;

export function isSearchable(query: string): boolean {
  return query.trim().length >= SHORTEST_QUERY;
}

/** The search in the open chat. It is emptied when its bar closes: a look at a page does not end it. */
export const threadSearch = defineResource("threadSearch", "device", (app) => {
  const search = createThreadSearch(app);
  app.slice(threadModes).store.subscribe(({ threadSearchOpen }) => threadSearchOpen || search.setQuery(""));
  return search;
});

function createThreadSearch(app: AppRuntime) {
  const unanswered = { results: [], error: "", activeIndex: 0, collapsed: false };
  const store = createStore<ThreadSearchState>(() => ({ ...unanswered, query: "", loading: false }));
  let pause: ReturnType<typeof setTimeout> | undefined;
  let latest = 0;
  /** Enter was pressed before the answer came. */
  let picksFirst = false;

  async function ask(query: string) {
    const login = currentLogin(app);
    const asked = latest;
    if (!login) return;
    try {
      const options = { conversationId: app.slice(openConversation).get().activeConversationId, limit: MOST_RESULTS };
      const askServer = (text: string) => apiSearchMessages(login.accessToken, text, options);
      const { results } = await askInBothLayouts(query.trim(), askServer, (answer) => answer.results?.length);
      if (asked !== latest) return;
      store.setState({ results: results ?? [], loading: false });
      if (picksFirst) pick(0);
    } catch (error) {
      if (asked === latest)
        store.setState({ error: describeFailure(error, "Не удалось выполнить поиск"), loading: false });
    }
  }

  function stop() {
    clearTimeout(pause);
    latest += 1;
    picksFirst = false;
  }

  function selectResult(activeIndex: number) {
    const hit = store.getState().results[activeIndex];
    if (!hit) return;
    store.setState({ activeIndex });
    app.do.history.focusMessage(hit.message_id);
  }

  function pick(index: number) {
    const { results, loading } = store.getState();
    picksFirst = loading;
    if (results.length > 0) store.setState({ collapsed: true });
    selectResult(index);
  }

  return {
    store,
    setQuery(query: string) {
      stop();
      store.setState({ ...unanswered, query, loading: isSearchable(query) });
      if (isSearchable(query)) pause = setTimeout(() => void ask(query), PAUSE_MS);
    },
    pick,
    step(step: 1 | -1) {
      const { activeIndex, results } = store.getState();
      selectResult((activeIndex + step + results.length) % results.length);
    },
    expand: () => store.setState({ collapsed: false }),
  };
}

export type ThreadSearch = ReturnType<typeof createThreadSearch>;
