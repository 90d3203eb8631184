import { type FormEvent, type MouseEvent, useRef, useState } from "react";
import { useStore } from "zustand";
import { EMPTY_SNAPSHOT } from "../../../core/messageText/composerSnapshot.ts";
import { Button } from "../../../look/controls/Button.tsx";
import { TextField } from "../../../look/controls/Field.tsx";
import { IconButton } from "../../../look/controls/IconButton.tsx";
import { BoldGlyph, ItalicGlyph, LinkGlyph } from "../../../look/icons/glyphs.ts";
import { RichComposer } from "../../RichComposer.tsx";
import type { RichComposerHandle } from "../../richComposerContract.ts";
import { markdownLink } from "./aiPresetRules.ts";
import type { WritingAssistant } from "./WritingAssistant.ts";

/** The AI's text, to be changed by hand before it is taken. */
export function ResultEditor({ assistant, disabled }: { assistant: WritingAssistant; disabled: boolean }) {
  const { mode, drafts } = useStore(assistant.view);
  const editor = useRef<RichComposerHandle>(null);
  const [link, setLink] = useState<{ text: string; address: string } | null>(null);
  const tool = { size: "small", disabled, onMouseDown: (event: MouseEvent) => event.preventDefault() } as const;

  function insertResultLink(event: FormEvent) {
    event.preventDefault();
    const markdown = link && markdownLink(link.text, link.address);
    if (!markdown) return assistant.showError("Укажите ссылку, которая начинается с https:// или http://");
    editor.current?.insertMarkdown(markdown);
    setLink(null);
  }

  return (
    <>
      <div className="aiFormat" role="toolbar" aria-label="Форматирование результата">
        <IconButton
          {...tool}
          icon={BoldGlyph}
          label="Полужирный"
          onClick={() => editor.current?.formatSelection("bold")}
        />
        <IconButton
          {...tool}
          icon={ItalicGlyph}
          label="Курсив"
          onClick={() => editor.current?.formatSelection("italic")}
        />
        <IconButton
          {...tool}
          icon={LinkGlyph}
          label="Добавить ссылку"
          aria-expanded={link !== null}
          onClick={() => setLink(link ? null : { text: "", address: "" })}
        />
      </div>
      <RichComposer
        ref={editor}
        value={drafts[mode].result}
        mentions={EMPTY_SNAPSHOT.mentions}
        documentKey={mode}
        composerSyncKey={drafts[mode].revision}
        placeholder={mode === "post" ? "Текст поста" : "Результат исправления"}
        disabled={disabled}
        enterInsertsNewline
        canSubmit={false}
        onChange={({ body }) => assistant.patch({ result: body })}
        onSubmit={() => {}}
      />
      {link && !disabled && (
        <form className="aiLink" onSubmit={insertResultLink}>
          <TextField
            ref={takeFocus}
            label="Текст ссылки"
            value={link.text}
            onChange={(event) => setLink({ ...link, text: event.target.value })}
          />
          <TextField
            label="Адрес ссылки"
            placeholder="https://"
            inputMode="url"
            value={link.address}
            onChange={(event) => setLink({ ...link, address: event.target.value })}
          />
          <Button type="submit" variant="primary">
            Добавить
          </Button>
        </form>
      )}
    </>
  );
}

function takeFocus(field: HTMLElement | null) {
  field?.focus();
}
