import { useEffect, useState } from "react";
import { copyTextToClipboard } from "../../core/desktop/clipboard.ts";
import { classNames } from "../../look/classNames.ts";
import { CheckGlyph, ClipboardGlyph } from "../../look/icons/glyphs.ts";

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
  const [isDone, setDone] = useState(false);
  useEffect(() => {
    if (!isDone) return;
    const timer = setTimeout(() => setDone(false), DONE_MS);
    return () => clearTimeout(timer);
  }, [isDone]);

  return (
    <button
      id={id}
      type="button"
      className={classNames("copyValue", once && "copyValue-once")}
      title={isDone ? "Скопировано" : label}
      onClick={async () => setDone((await copyTextToClipboard(value)).ok)}
    >
      <span>
        <span className="srOnly">{label}: </span>
        {value}
      </span>
      {isDone ? <CheckGlyph size="small" label="Скопировано" /> : <ClipboardGlyph size="small" />}
    </button>
  );
}
