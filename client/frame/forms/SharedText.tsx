import { type ComponentProps, useState } from "react";
import type { TextEdit } from "./joinTexts.ts";

interface SharedTextProps extends ComponentProps<"textarea"> {
  stored: string;
  edit?: Partial<TextEdit>;
  /** Gives no edit once the text is again what it was made from. */
  onEdit(edit: TextEdit | undefined): void;
}

/**
 * For a text that several write. Whoever has the caret in it sees only what they type: a new text would send the caret
 * to its end.
 */
export function SharedText({ stored, edit, onEdit, ...area }: SharedTextProps) {
  const [held, setHeld] = useState<string>();
  const shown = held ?? edit?.text ?? stored;
  const base = edit?.base ?? shown;
  return (
    <textarea
      className="input"
      spellCheck={false}
      {...area}
      value={shown}
      onChange={({ target: { value: text } }) => {
        setHeld(text);
        onEdit(text === base ? undefined : { text, base });
      }}
      onFocus={() => setHeld(shown)}
      // In a window that is left, the caret stays.
      onBlur={({ target }) => target !== document.activeElement && setHeld(undefined)}
    />
  );
}
