import { useRef, useState, type ChangeEvent, type KeyboardEvent } from "react";

/** A title that is edited where it stands. `rename` tells whether it has worked: a refused title stays in its field. */
export function useTitleEditing(stored: string, rename: (title: string) => Promise<boolean>) {
  // Null outside an edit.
  const [draft, setDraft] = useState<string | null>(null);
  const toggleRef = useRef<HTMLButtonElement>(null);

  function stop() {
    setDraft(null);
    toggleRef.current?.focus();
  }

  async function save() {
    if (!draft?.trim()) return;
    if (draft === stored || (await rename(draft))) stop();
  }

  function onKeyDown(event: KeyboardEvent) {
    if (event.nativeEvent.isComposing || (event.key !== "Enter" && event.key !== "Escape")) return;
    // The focus moves to the toggle while the key is still down.
    event.preventDefault();
    if (event.key === "Enter") void save();
    else stop();
  }

  return {
    editing: draft !== null,
    /** For the button that opens the field, which has the focus again afterwards. */
    toggleRef,
    start: () => setDraft(stored),
    stop,
    save: () => void save(),
    field: {
      autoComplete: "off",
      autoFocus: true,
      value: draft ?? "",
      onChange: ({ target }: ChangeEvent<HTMLInputElement>) => setDraft(target.value),
      onKeyDown,
    },
  };
}
