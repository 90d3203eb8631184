import { useEffect, useRef, type KeyboardEvent } from "react";
import { previewSource } from "../../core/messageText/plainTextRules.ts";
import { useStore } from "zustand";
import { authorName } from "../../conversations/display/conversationTexts.ts";
import { useUserFacts } from "../../conversations/display/userFacts.ts";
import { useConversation } from "../../conversations/list/listViews.ts";
import { formatShortDate } from "../../core/dates/shortDateRules.ts";
import { TextButton } from "../../look/controls/Button.tsx";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { SearchField } from "../../look/controls/SearchField.tsx";
import { highlightMatches } from "../../look/highlightMatches.tsx";
import { ChevronDownGlyph, ChevronUpGlyph, CloseGlyph } from "../../look/icons/glyphs.ts";
import { useApp } from "../../runtime/context.ts";
import { isSearchable, MOST_RESULTS, threadSearch, type ThreadSearch } from "./threadSearch.ts";
import "./ThreadSearchBar.css";

export function ThreadSearchBar({ conversationId }: { conversationId: string }) {
  const app = useApp();
  const search = app.resource(threadSearch);
  const { query, results, activeIndex } = useStore(search.store);

  function close() {
    app.do.threadModes.setThreadSearchOpen(false);
    app.do.drafts.focusComposer();
  }

  function handleKey(event: KeyboardEvent) {
    const inField = event.target instanceof HTMLInputElement;
    if (event.nativeEvent.isComposing) return;
    if (event.key === "Escape") close();
    else if (inField && event.key === "Enter") search.pick(activeIndex);
    else if (inField && event.key === "ArrowUp") search.step(-1);
    else if (inField && event.key === "ArrowDown") search.step(1);
    else return;
    event.preventDefault();
    event.stopPropagation();
  }

  const none = results.length === 0;
  return (
    <search className="threadSearch" aria-label="Поиск по чату" onKeyDown={handleKey}>
      <div className="threadSearchBar">
        <SearchField
          label="Поиск в чате"
          placeholder="Поиск в чате"
          // Back from a page, the list would cover the message that was found.
          autoFocus={query === ""}
          value={query}
          onChange={search.setQuery}
          onFocus={search.expand}
        />
        <IconButton
          icon={ChevronUpGlyph}
          label="Предыдущий результат"
          disabled={none}
          onClick={() => search.step(-1)}
        />
        <IconButton
          icon={ChevronDownGlyph}
          label="Следующий результат"
          disabled={none}
          onClick={() => search.step(1)}
        />
        <output>{none ? "0" : `${activeIndex + 1} / ${countOf(results)}`}</output>
        <IconButton icon={CloseGlyph} label="Закрыть поиск" onClick={close} />
      </div>
      {isSearchable(query) && <Results conversationId={conversationId} search={search} />}
    </search>
  );
}

function countOf(results: readonly unknown[]): string {
  return results.length === MOST_RESULTS ? `${MOST_RESULTS}+` : `${results.length}`;
}

function Results({ conversationId, search }: { conversationId: string; search: ThreadSearch }) {
  const chat = useConversation(conversationId);
  const me = useUserFacts();
  const { query, results, loading, error, activeIndex, collapsed } = useStore(search.store);
  const active = useRef<HTMLButtonElement>(null);
  useEffect(() => void active.current?.scrollIntoView({ block: "nearest" }), [activeIndex, results, collapsed]);

  if (collapsed) {
    return (
      <button type="button" className="threadSearchSummary" onClick={search.expand}>
        Показать результаты <small>{countOf(results)} · навигация через ↑ ↓</small>
      </button>
    );
  }
  if (error) {
    return (
      <p role="alert">
        {error} <TextButton onClick={() => search.setQuery(query)}>Повторить</TextButton>
      </p>
    );
  }
  if (results.length === 0) return <p role="status">{loading ? "Ищем сообщения…" : "Ничего не найдено"}</p>;
  return (
    <div className="threadSearchResults scrolls">
      {results.map((hit, index) => (
        <button
          key={hit.message_id}
          ref={index === activeIndex ? active : undefined}
          type="button"
          title={previewSource(hit.snippet)}
          aria-current={index === activeIndex}
          // The keys go on working in the field.
          onMouseDown={(event) => event.preventDefault()}
          onClick={() => search.pick(index)}
        >
          <strong>{authorName(hit, chat, me) || "Сообщение"}</strong>
          <time dateTime={hit.created_at}>{formatShortDate(hit.created_at, { includeTime: true })}</time>
          <span>{highlightMatches(previewSource(hit.snippet), query)}</span>
        </button>
      ))}
    </div>
  );
}
