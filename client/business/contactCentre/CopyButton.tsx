/*
 * Renders a button whose visible text is the value itself. A click passes that value to the copy
 * hook, and the icon and tooltip show success for as long as the hook's copiedText is defined.
 */
import { useCopied } from "../../core/desktop/useCopied.ts";
import { classNames } from "../../look/classNames.ts";
import { CheckGlyph, ClipboardGlyph } from "../../look/icons/glyphs.ts";
import { useApp } from "../../runtime/context.ts";

interface CopyButtonProps {
  id?: string;
  /** Says what is copied. */
  label: string;
  value: string;
  /** It will not be shown again. */
  once?: boolean;
}

const DONE_MS = 2000;

/** Shows a value and copies it. */
export function CopyButton({ id, label, value, once }: CopyButtonProps) {
  const { status } = useApp().do;
  const { copiedText, copy } = useCopied(DONE_MS);
  const isDone = copiedText !== undefined;

  return (
    <button
      id={id}
      type="button"
      className={classNames("copyValue", once && "copyValue-once")}
      title={isDone ? "Скопировано" : label}
      onClick={async () => {
        // A falsy result from copy is the failure signal, shown through the app status because the
        // button has no place for an error.
        if (!(await copy(value))) status.setErrorText("Не удалось скопировать. Попробуйте ещё раз.");
      }}
    >
      <span>
        <span className="srOnly">{label}: </span>
        {value}
      </span>
      {isDone ? <CheckGlyph size="small" label="Скопировано" /> : <ClipboardGlyph size="small" />}
    </button>
  );
}
