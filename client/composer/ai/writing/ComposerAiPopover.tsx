import { type ReactNode, useState } from "react";
import type { Glyph } from "../../../look/icons/glyph.tsx";
import { ChevronDownGlyph } from "../../../look/icons/glyphs.ts";
import { Popover } from "../../../look/overlays/Popover.tsx";

interface ComposerAiPopoverProps {
  icon?: Glyph;
  label: string;
  /** Accessible name of what opens. */
  title: string;
  disabled: boolean;
  children(close: () => void): ReactNode;
}

/** A pill that opens more settings. */
export function ComposerAiPopover({ icon: Icon, label, title, disabled, children }: ComposerAiPopoverProps) {
  const [anchor, setAnchor] = useState<Element | null>(null);
  if (anchor && disabled) setAnchor(null);
  const close = () => setAnchor(null);
  return (
    <>
      <button
        type="button"
        className="aiChip aiTrigger"
        aria-haspopup="dialog"
        aria-expanded={anchor !== null}
        disabled={disabled}
        onClick={(event) => setAnchor(anchor ? null : event.currentTarget)}
      >
        {Icon && <Icon size="small" />}
        <span>{label}</span>
        <ChevronDownGlyph size="small" />
      </button>
      {anchor && (
        <Popover
          anchor={anchor}
          className="aiPopover"
          label={title}
          initialFocus="input, select, button"
          onClose={close}
        >
          {children(close)}
        </Popover>
      )}
    </>
  );
}
