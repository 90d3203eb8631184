import { useRef, type KeyboardEvent, type ReactNode } from "react";
import { SearchField } from "../../look/controls/SearchField.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import { lineFailure } from "../../frame/layout/FailureBoundary.tsx";
import { currentLayoutMode, isTouchedPhone } from "../../frame/layout/layoutState.ts";
import { lazyView } from "../../frame/layout/lazyView.tsx";
import { navigation } from "../../frame/navigation/navigationState.ts";
import type { SearchResultsHandle } from "./SearchResults.tsx";

/** A shorter query only filters the chat list. */
const SHORTEST_SEARCH = 2;

const SearchResults = lazyView(async () => (await import("./SearchResults.tsx")).SearchResults, null, lineFailure);

/** The search field, and under it the results or, without a search, the chat list that is passed as the child. */
export function SidebarSearch({ underField, children }: { underField?: ReactNode; children: ReactNode }) {
  const app = useApp();
  const query = useSlice(navigation, (place) => place.sidebarQuery);
  const text = query.trim();
  // The calls are filtered where they stand.
  const findsChats = useSlice(navigation, (place) => place.sidebarFilter !== "calls");
  const field = useRef<HTMLInputElement>(null);
  const results = useRef<SearchResultsHandle>(null);
  // Enter may be quicker than the code of the results.
  const enteredQuery = useRef("");
  const takeResults = (handle: SearchResultsHandle | null) => {
    results.current = handle;
    if (!handle) return;
    const wasEntered = enteredQuery.current === text;
    enteredQuery.current = "";
    if (wasEntered) handle.openSelected();
  };
  const setQuery = app.do.navigation.setSidebarQuery;

  function handleSidebarSearchKey(event: KeyboardEvent) {
    if (event.nativeEvent.isComposing) return;
    if (event.key === "Enter" && !results.current) enteredQuery.current = text;
    if (event.key !== "Escape") return results.current?.handleKey(event);
    event.preventDefault();
    event.stopPropagation();
    // The next one leads back to what was being written.
    if (query) setQuery("");
    else app.do.drafts.focusComposer();
  }

  return (
    <>
      <SearchField
        ref={field}
        label="Поиск по чатам"
        value={query}
        // Back from a chat that was found. In a wider window the chat is still there, and perhaps written in.
        autoFocus={text !== "" && currentLayoutMode() === "phone" && !isTouchedPhone()}
        onChange={setQuery}
        onFocus={SearchResults.preload}
        onKeyDown={handleSidebarSearchKey}
      />
      {underField}
      {findsChats && text.length >= SHORTEST_SEARCH ? (
        <SearchResults query={text} field={field} ref={takeResults} />
      ) : (
        children
      )}
    </>
  );
}
