import type { ComponentProps, MouseEvent } from "react";
import { classNames } from "../classNames.ts";
import { CloseGlyph, SearchGlyph } from "../icons/glyphs.ts";
import { IconButton } from "./IconButton.tsx";

interface SearchFieldProps extends Omit<ComponentProps<"input">, "value" | "onChange"> {
  label: string;
  value: string;
  /** Clearing reports the empty text. */
  onChange: (value: string) => void;
}

export function SearchField({ label, value, onChange, className, ...input }: SearchFieldProps) {
  function clear(event: MouseEvent<HTMLButtonElement>) {
    event.currentTarget.parentElement?.querySelector("input")?.focus();
    onChange("");
  }

  return (
    <div className={classNames("searchField", className)}>
      <SearchGlyph size="small" />
      <input
        type="search"
        aria-label={label}
        placeholder="Поиск"
        autoComplete="off"
        spellCheck={false}
        value={value}
        onChange={(event) => onChange(event.target.value)}
        {...input}
      />
      {value.trim() && <IconButton icon={CloseGlyph} label="Очистить поиск" size="small" onClick={clear} />}
    </div>
  );
}
