import { type KeyboardEvent, useEffect, useRef } from "react";
import { useStore } from "zustand";
import { PLAIN_PASTE_ATTRIBUTE } from "../../shared/desktop/bridge.ts";
import { IconButton } from "../look/controls/IconButton.tsx";
import type { Glyph } from "../look/icons/glyph.tsx";
import {
  BoldGlyph,
  ClipboardGlyph,
  CodeGlyph,
  ItalicGlyph,
  QuoteGlyph,
  StrikethroughGlyph,
} from "../look/icons/glyphs.ts";
import type { ComposerController } from "./ComposerController.ts";
import { type ComposerFormat, composerFormats } from "./editing/composerFormats.ts";
import { pasteAsPlainText } from "./paste/pasteAsPlainText.ts";
import "./FormatToolbar.css";

const FORMAT_GLYPHS: Record<ComposerFormat, Glyph> = {
  bold: BoldGlyph,
  italic: ItalicGlyph,
  strikethrough: StrikethroughGlyph,
  code: CodeGlyph,
  quote: QuoteGlyph,
};

export function FormatToolbar({ composer }: { composer: ComposerController }) {
  const toolbar = useRef<HTMLDivElement>(null);
  const formatStates = useStore(composer.view, (view) => view.formatStates);
  const focusRequest = useStore(composer.view, (view) => view.toolbarOpenedByKeyboard && view.toolbarFocusRequests);

  useEffect(() => {
    if (focusRequest) toolbar.current?.querySelector("button")?.focus();
  }, [focusRequest]);

  function onKeyDown(event: KeyboardEvent<HTMLDivElement>) {
    const buttons = [...event.currentTarget.querySelectorAll("button")];
    const index = buttons.findIndex((button) => button === event.target);
    const next = { ArrowLeft: index - 1, ArrowRight: (index + 1) % buttons.length, Home: 0, End: -1 }[event.key];
    if (event.key === "Escape") composer.closeToolbar();
    else if (next !== undefined) buttons.at(next)?.focus();
    else return;
    event.preventDefault();
    event.stopPropagation();
  }

  return (
    <div
      ref={toolbar}
      className="composerFloating formatToolbar"
      role="toolbar"
      aria-label="Форматирование сообщения"
      onKeyDown={onKeyDown}
      // A press must leave the focus and the selection in the text.
      onMouseDown={(event) => event.preventDefault()}
    >
      {composerFormats.map(({ id, name, shortcut }) => (
        <IconButton
          key={id}
          size="small"
          icon={FORMAT_GLYPHS[id]}
          label={name}
          title={`${name} (${shortcut} / ⌘)`}
          aria-keyshortcuts={`${shortcut.replace("Ctrl", "Control")} ${shortcut.replace("Ctrl", "Meta")}`}
          aria-pressed={formatStates[id] ?? false}
          onClick={() => composer.formatSelection(id)}
        />
      ))}
      <IconButton
        size="small"
        icon={ClipboardGlyph}
        label="Вставить как обычный текст"
        title="Вставить как обычный текст (Ctrl/⌘+Shift+V)"
        {...{ [PLAIN_PASTE_ATTRIBUTE]: "" }}
        onClick={() => void pasteAsPlainText(composer)}
      />
    </div>
  );
}
