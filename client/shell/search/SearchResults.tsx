import { useImperativeHandle, useMemo, useState, type KeyboardEvent, type ReactNode, type Ref } from "react";
import { useViewer } from "../../conversations/display/viewer.ts";
import { conversationList, findConversation } from "../../conversations/list/conversationList.ts";
import { Avatar } from "../../core/avatars/Avatar.tsx";
import { formatShortDate } from "../../core/dates/shortDate.ts";
import { apiSearchUsers } from "../../core/endpoints/search.ts";
import { UserSearchStatus } from "../../core/userSearch/UserSearchStatus.tsx";
import { useUserSearch } from "../../core/userSearch/useUserSearch.ts";
import { ListRow } from "../../look/surfaces/ListRow.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { messageSearch } from "./messageSearch.ts";
import { localSearchResults, messageEntry, type SearchResultEntry } from "./searchEntries.ts";
import "./SearchResults.css";

/** The focus stays in the search field, which hands its keys on. */
export interface SearchResultsHandle {
  handleKey(event: KeyboardEvent): void;
}

const CURSOR_STEPS: Record<string, number> = { ArrowDown: 1, ArrowUp: -1 };

export function SearchResults({ query, ref }: { query: string; ref: Ref<SearchResultsHandle> }) {
  const app = useApp();
  const viewer = useViewer();
  const chats = useSlice(conversationList, (list) => list.conversations);
  const { sidebarMessageResults, sidebarSearchLoading, searchFailed } = useSlice(messageSearch, (found) => found);
  const users = useUserSearch({
    token: viewer.accessToken,
    sessionKey: viewer.userId,
    scope: "sidebar",
    query,
    search: apiSearchUsers,
  });
  const local = useMemo(
    () => localSearchResults(query, chats, users.results, viewer),
    [query, chats, users.results, viewer],
  );
  const messages = sidebarMessageResults.map((hit) =>
    messageEntry(hit, findConversation(app, hit.conversation_id), viewer),
  );

  // The cursor names its row, so results that arrive later do not move it to another.
  const [cursor, setCursor] = useState({ query, key: "" });
  const all = [...local, ...messages];
  const selected = (cursor.query === query && all.find(({ key }) => key === cursor.key)) || all[0];

  function open(entry: SearchResultEntry) {
    setCursor({ query, key: entry.key });
    openSearchResult(app, entry);
  }

  useImperativeHandle(ref, () => ({
    handleKey(event) {
      const step = CURSOR_STEPS[event.key];
      if (!selected || (!step && event.key !== "Enter")) return;
      event.preventDefault();
      if (!step) return open(selected);
      const key = all.at((all.indexOf(selected) + step) % all.length)?.key ?? "";
      setCursor({ query, key });
      document.getElementById(key)?.scrollIntoView({ block: "nearest" });
    },
  }));

  const row = (entry: SearchResultEntry) => (
    <ListRow
      key={entry.key}
      id={entry.key}
      aria-current={entry === selected}
      start={<Avatar kind={entry.avatarKind} title={entry.label} src={entry.avatarSrc} />}
      title={highlightQuery(entry.label, query)}
      subtitle={highlightQuery(entry.subtitle, query)}
      end={entry.time && formatShortDate(entry.time)}
      onClick={() => open(entry)}
    />
  );

  return (
    <div className="searchResults scrolls">
      <section aria-label="Контакты и чаты">
        <h2>Контакты и чаты</h2>
        {local.map(row)}
        {local.length === 0 && !users.loading && !users.error && <p>Ничего не найдено</p>}
        {(local.length === 0 || users.error) && <UserSearchStatus {...users} />}
      </section>
      <section aria-label="Сообщения">
        <h2>Сообщения</h2>
        {messages.map(row)}
        {messages.length === 0 && <p role="status">{noMessagesText(sidebarSearchLoading, searchFailed)}</p>}
      </section>
    </div>
  );
}

function noMessagesText(loading: boolean, failed: boolean): string {
  if (loading) return "Ищем сообщения…";
  return failed ? "Не удалось найти сообщения. Проверьте соединение." : "Сообщения не найдены";
}

function openSearchResult(app: AppRuntime, { opens }: SearchResultEntry): void {
  if ("userId" in opens) void app.do.opening.openDirectChat(opens.userId);
  else if (opens.messageId) app.do.navigation.beginMessageNavigation(opens.conversationId, opens.messageId);
  else void app.do.opening.openListConversation(opens.conversationId);
}

function highlightQuery(text: string, query: string): ReactNode {
  const pieces = text.split(new RegExp(`(${RegExp.escape(query)})`, "i"));
  return pieces.map((piece, index) => (index % 2 === 1 ? <mark key={index}>{piece}</mark> : piece));
}
