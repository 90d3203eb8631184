import { useRef, type KeyboardEvent, type ReactNode } from "react";
import { SearchField } from "../../look/controls/SearchField.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import { searchedText } from "./messageSearch.ts";
import { SearchResults, type SearchResultsHandle } from "./SearchResults.tsx";

/** The search field, and under it the results or, without a search, the chat list that is passed as the child. */
export function SidebarSearch({ children }: { children: ReactNode }) {
  const app = useApp();
  const query = useSlice(navigation, (place) => place.sidebarQuery);
  const results = useRef<SearchResultsHandle>(null);
  const setQuery = (sidebarQuery: string) => app.slice(navigation).set({ sidebarQuery });
  const text = searchedText(query);

  function handleSidebarSearchKey(event: KeyboardEvent) {
    if (event.nativeEvent.isComposing) return;
    if (event.key !== "Escape") return results.current?.handleKey(event);
    event.preventDefault();
    event.stopPropagation();
    setQuery("");
  }

  return (
    <>
      <SearchField label="Поиск по чатам" value={query} onChange={setQuery} onKeyDown={handleSidebarSearchKey} />
      {text ? <SearchResults query={text} ref={results} /> : children}
    </>
  );
}
