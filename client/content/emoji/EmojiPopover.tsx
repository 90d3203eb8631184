import { useMemo, useRef, useState, type KeyboardEvent } from "react";
import { SearchField } from "../../look/controls/SearchField.tsx";
import { SearchGlyph } from "../../look/icons/glyphs.ts";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import { useApp } from "../../runtime/context.ts";
import { EmojiGrid, type EmojiActions, type EmojiGridHandle } from "./EmojiGrid.tsx";
import { recentEmojis } from "./emojiPicks.ts";
import { emojiPopoverCategories } from "./emojiPopoverCategories.ts";

/** The search and the grid, for an `EmojiPickerFrame`. */
export function EmojiPopover({ label, ...actions }: EmojiActions & { label: string }) {
  const app = useApp();
  const [query, setQuery] = useState("");
  // As they were at the opening: a pick must not move the next emoji from under the pointer.
  const [recents] = useState(app.slice(recentEmojis).get().emojis);
  const categories = useMemo(() => emojiPopoverCategories(query, recents), [query, recents]);
  const field = useRef<HTMLInputElement>(null);
  const grid = useRef<EmojiGridHandle>(null);

  function enterGrid(event: KeyboardEvent) {
    const picksFirst = event.key === "Enter" && query.trim() !== "";
    if (event.nativeEvent.isComposing || !(picksFirst || event.key === "ArrowDown")) return;
    event.preventDefault();
    const first = grid.current?.focusFirst();
    if (picksFirst) first?.click();
  }

  return (
    <>
      <SearchField
        ref={field}
        label="Поиск эмодзи"
        placeholder="Поиск эмодзи"
        data-autofocus
        value={query}
        onChange={setQuery}
        onFocus={(event) => event.target.select()}
        onKeyDown={enterGrid}
      />
      {categories.length > 0 ? (
        <EmojiGrid
          key={query}
          ref={grid}
          label={label}
          categories={categories}
          onLeave={() => field.current?.focus()}
          {...actions}
        />
      ) : (
        <EmptyState className="pickerBody" role="status" icon={SearchGlyph} title="Ничего не найдено." />
      )}
    </>
  );
}
