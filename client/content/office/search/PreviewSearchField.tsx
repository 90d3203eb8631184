import { useRef, type KeyboardEvent } from "react";
import { IconButton } from "../../../look/controls/IconButton.tsx";
import { ChevronDownGlyph, ChevronUpGlyph, CloseGlyph, SearchGlyph } from "../../../look/icons/glyphs.ts";
import type { PreviewSearch } from "./useSecurePreviewSearch.ts";
import "./PreviewSearchField.css";

interface PreviewSearchFieldProps {
  value: string;
  search: PreviewSearch;
  onChange(value: string): void;
}

const LABEL = "Поиск в документе";
const MAX_QUERY_LENGTH = 256;

export function PreviewSearchField({ value, search, onChange }: PreviewSearchFieldProps) {
  const input = useRef<HTMLInputElement>(null);
  const { loading, position, total } = search;
  const stepButton = { size: "small", disabled: loading || total === 0 } as const;

  function clear() {
    input.current?.focus();
    onChange("");
  }

  function handleKey(event: KeyboardEvent) {
    if (event.nativeEvent.isComposing) return;
    // With nothing left to clear, Escape closes the viewer.
    if (event.key === "Escape" && value) clear();
    else if (event.key === "Enter" && event.target === input.current) search[event.shiftKey ? "previous" : "next"]();
    else return;
    event.preventDefault();
  }

  return (
    <div className="officeSearch" role="search" onKeyDown={handleKey}>
      <SearchGlyph size="small" />
      <input
        ref={input}
        type="search"
        aria-label={LABEL}
        placeholder={LABEL}
        maxLength={MAX_QUERY_LENGTH}
        autoComplete="off"
        spellCheck={false}
        value={value}
        onChange={(event) => onChange(event.target.value)}
      />
      {value.trim() && (
        <>
          <span role="status">{loading ? "…" : `${position} / ${total}`}</span>
          {search.navigable && (
            <>
              <IconButton
                {...stepButton}
                icon={ChevronUpGlyph}
                label="Предыдущий результат"
                title="Предыдущий результат (Shift+Enter)"
                onClick={search.previous}
              />
              <IconButton
                {...stepButton}
                icon={ChevronDownGlyph}
                label="Следующий результат"
                title="Следующий результат (Enter)"
                onClick={search.next}
              />
            </>
          )}
          <IconButton
            size="small"
            icon={CloseGlyph}
            label="Очистить поиск"
            title="Очистить поиск (Esc)"
            onClick={clear}
          />
        </>
      )}
    </div>
  );
}
