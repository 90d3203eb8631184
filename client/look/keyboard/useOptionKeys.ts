import { type KeyboardEvent, useId, useState } from "react";

interface SearchedOptions<Option> {
  query: string;
  /** In the order in which they are shown. */
  found: readonly Option[];
  idOf: (option: Option) => string;
  choose: (option: Option) => void;
}

const STEPS: Partial<Record<string, number>> = { ArrowDown: 1, ArrowUp: -1 };

/** The arrows and Enter choose among what a search has found. The focus stays in its field. */
export function useOptionKeys<Option>({ query, found, idOf, choose }: SearchedOptions<Option>) {
  const listId = useId();
  const optionId = (option: Option) => `${listId}-${idOf(option)}`;
  const options = query.trim() ? found : [];
  // The cursor names its option, so results that arrive later do not move it to another.
  const [moved, setMoved] = useState({ query, id: "" });
  const current = (moved.query === query && options.find((option) => idOf(option) === moved.id)) || options[0];

  function onKeyDown(event: KeyboardEvent) {
    const step = STEPS[event.key];
    if (!current || event.nativeEvent.isComposing || !(step || event.key === "Enter")) return;
    event.preventDefault();
    if (!step) return choose(current);
    const next = options.at((options.indexOf(current) + step) % options.length) ?? current;
    setMoved({ query, id: idOf(next) });
    document.getElementById(optionId(next))?.scrollIntoView({ block: "nearest" });
  }

  return {
    listId,
    fieldProps: {
      "aria-controls": current && listId,
      "aria-activedescendant": current && optionId(current),
      onKeyDown,
    },
    optionProps: (option: Option) => ({ id: optionId(option), "aria-current": option === current }),
  };
}
