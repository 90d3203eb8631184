import {
  useEffect,
  useId,
  useImperativeHandle,
  useMemo,
  useState,
  type KeyboardEvent,
  type Ref,
  type RefObject,
} from "react";
import { useUserFacts } from "../../conversations/display/userFacts.ts";
import { openConversation } from "../../conversations/history/openConversation.ts";
import { conversationList, findConversation } from "../../conversations/list/conversationList.ts";
import { serviceQueues } from "../../conversations/serviceQueues/serviceQueues.ts";
import { UserSearchStatus } from "../../core/userSearch/UserSearchStatus.tsx";
import { navigation } from "../../frame/navigation/navigationState.ts";
import { pointToOption } from "../../look/keyboard/pointToOption.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { useOwnIdentity } from "../../session/useOwnIdentity.ts";
import {
  localSearchResults,
  messageEntry,
  searchIndexOf,
  publicServiceResults,
  type SearchResultEntry,
} from "./searchEntries.ts";
import { SearchResultRow } from "./SearchResultRow.tsx";
import { useServerSearch } from "./useServerSearch.ts";
import "./SearchResults.css";

/** The focus stays in the search field, which hands its keys on. */
export interface SearchResultsHandle {
  handleKey(event: KeyboardEvent): void;
  openSelected(): void;
}

interface SearchResultsProps {
  query: string;
  field: RefObject<HTMLInputElement | null>;
  ref: Ref<SearchResultsHandle>;
}

const CURSOR_STEPS: Record<string, number> = { ArrowDown: 1, ArrowUp: -1 };

export function SearchResults({ query, field, ref }: SearchResultsProps) {
  const app = useApp();
  const me = useUserFacts();
  const own = useOwnIdentity();
  const chats = useSlice(conversationList, (list) => list.conversations);
  const openId = useSlice(openConversation, (open) => open.activeConversationId);
  const focusedId = useSlice(openConversation, (open) => open.focusMessageAnchorId);
  const queues = useSlice(serviceQueues, (state) => state);
  const page = useSlice(navigation, (place) => place.detailsPanel);
  const { people, userSearch, messages, services } = useServerSearch(query, me);

  const index = useMemo(() => searchIndexOf(chats, me), [chats, me]);
  const local = useMemo(() => localSearchResults(query, index, people), [query, index, people]);
  const found = publicServiceResults(query, services.loading ? [] : services.results, me, queues);
  const hits = (messages.loading ? [] : messages.results).map((hit) =>
    messageEntry(hit, findConversation(app, hit.conversation_id), me, own.photoSrc),
  );

  // The cursor names its row, so results that arrive later do not move it to another.
  const [cursor, setCursor] = useState({ query, key: "" });
  const all = [...local, ...found, ...hits];
  const selected = (cursor.query === query && all.find(({ key }) => key === cursor.key)) || all[0];

  const id = useId();
  const selectedKey = selected?.key;
  useEffect(() => {
    if (field.current && selectedKey) return pointToOption(field.current, id, selectedKey);
  }, [field, id, selectedKey]);

  function open(entry: SearchResultEntry) {
    setCursor({ query, key: entry.key });
    openSidebarSearchResult(app, entry);
  }

  useImperativeHandle(ref, () => ({
    openSelected: () => selected && open(selected),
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

  function isOpen({ opens }: SearchResultEntry): boolean {
    if ("serviceSpaceId" in opens)
      return page?.type === "public-service-profile" && page.spaceId === opens.serviceSpaceId;
    if (!("conversationId" in opens) || opens.conversationId !== openId) return false;
    return !opens.messageId || opens.messageId === focusedId;
  }

  const row = (entry: SearchResultEntry) => (
    <SearchResultRow
      key={entry.key}
      entry={entry}
      query={query}
      isSelected={entry === selected}
      isOpen={isOpen(entry)}
      onOpen={() => open(entry)}
    />
  );

  return (
    <div id={id} className="searchResults scrolls">
      <section aria-label="Контакты и чаты">
        <h2>Контакты и чаты</h2>
        {local.map(row)}
        {local.length === 0 && !userSearch.loading && !userSearch.error && <p>Ничего не найдено</p>}
        {(local.length === 0 || userSearch.error) && <UserSearchStatus {...userSearch} />}
      </section>
      <section aria-label="Клиентский сервис">
        <h2>Клиентский сервис</h2>
        {found.map(row)}
        {found.length === 0 && <p role="status">{noServicesText(services)}</p>}
      </section>
      <section aria-label="Сообщения">
        <h2>Сообщения</h2>
        {hits.map(row)}
        {hits.length === 0 && <p role="status">{noMessagesText(messages)}</p>}
      </section>
    </div>
  );
}

/** Always one line, so that the messages below stay in their place. */
function noServicesText({ loading, failed }: { loading: boolean; failed: boolean }): string {
  if (loading) return "Ищем сервисы…";
  return failed ? "Не удалось загрузить публичные сервисы" : "Публичные сервисы не найдены";
}

function noMessagesText({ loading, failed }: { loading: boolean; failed: boolean }): string {
  if (loading) return "Ищем сообщения…";
  return failed ? "Не удалось найти сообщения. Проверьте соединение." : "Сообщения не найдены";
}

function openSidebarSearchResult(app: AppRuntime, { opens }: SearchResultEntry): void {
  if ("userId" in opens) void app.do.opening.openDirectChat(opens.userId);
  else if ("serviceSpaceId" in opens) void app.do.publicService.openPublicServiceProfile(opens.serviceSpaceId);
  else app.do.opening.openChatOrDiscussion(opens);
}
