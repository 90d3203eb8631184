import { type Ref, useState } from "react";
import { useStore } from "zustand";
import { Button } from "../../../look/controls/Button.tsx";
import { TextField } from "../../../look/controls/Field.tsx";
import { IconButton } from "../../../look/controls/IconButton.tsx";
import { PillSelect } from "../../../look/controls/PillSelect.tsx";
import { ArrowUpGlyph, GlobeGlyph } from "../../../look/icons/glyphs.ts";
import {
  aiEmojiOptions,
  aiLanguageLabel,
  aiLanguagePresets,
  aiLengthOptions,
  aiToneOptions,
  CUSTOM_TONE,
  distinctLanguages,
  isSameLanguage,
  MAX_AUDIENCE,
  MAX_LANGUAGE_NAME,
  type Preset,
} from "./aiPresetRules.ts";
import { ComposerAiPopover } from "./ComposerAiPopover.tsx";
import { textToSend, type WritingAssistant } from "./WritingAssistant.ts";

interface PresetSelectProps {
  label: string;
  /** Accessible name, where the label is too short to be one. */
  name?: string;
  options: readonly Preset[];
  value: string;
  disabled: boolean;
  onChange(value: string): void;
}

const NO_TRANSLATION = "Без перевода";

export function AiSettings({ assistant, onCustomTone }: { assistant: WritingAssistant; onCustomTone(): void }) {
  const { mode, drafts, applying, recentLanguages } = useStore(assistant.view);
  const draft = drafts[mode];
  return (
    <div className="aiSettings">
      <PresetSelect
        label="Тон"
        options={aiToneOptions}
        value={draft.tone}
        disabled={applying}
        onChange={(tone) => {
          assistant.patch({ tone });
          if (tone === CUSTOM_TONE) onCustomTone();
        }}
      />
      <PresetSelect
        label="Длина"
        options={aiLengthOptions}
        value={draft.shorten ? "short" : "normal"}
        disabled={applying}
        onChange={(length) => assistant.patch({ shorten: length === "short" })}
      />
      <ComposerAiPopover
        icon={GlobeGlyph}
        label={aiLanguageLabel(draft.language) || NO_TRANSLATION}
        title="Язык текста"
        disabled={applying}
      >
        {(close) => (
          <LanguageChoice
            chosen={draft.language}
            recent={recentLanguages}
            onChoose={(language) => {
              assistant.chooseLanguage(language);
              close();
            }}
          />
        )}
      </ComposerAiPopover>
      {mode === "post" && (
        <>
          <PresetSelect
            label="Эмодзи"
            options={aiEmojiOptions}
            value={draft.emoji}
            disabled={applying}
            onChange={(emoji) => assistant.patch({ emoji })}
          />
          <TextField
            label="Для кого"
            aria-label="Аудитория поста"
            placeholder="Подписчики канала"
            maxLength={MAX_AUDIENCE}
            value={draft.audience}
            disabled={applying}
            onChange={(event) => assistant.patch({ audience: event.target.value })}
          />
        </>
      )}
    </div>
  );
}

export function PresetSelect({ label, name = label, options, onChange, ...select }: PresetSelectProps) {
  return (
    <PillSelect label={label} aria-label={name} onChange={(event) => onChange(event.target.value)} {...select}>
      {options.map((option) => (
        <option key={option.value} value={option.value}>
          {option.label}
        </option>
      ))}
    </PillSelect>
  );
}

export function InstructionForm({ assistant, ref }: { assistant: WritingAssistant; ref: Ref<HTMLInputElement> }) {
  const state = useStore(assistant.view);
  const { tone, instructions } = state.drafts[state.mode];
  const question = state.mode === "post" ? "Что изменить в тексте поста?" : "Что ещё изменить?";
  const canAsk =
    !state.applying && !state.running && instructions.trim() !== "" && textToSend(state, true).trim() !== "";
  return (
    <form
      className="aiAsk"
      onSubmit={(event) => {
        event.preventDefault();
        if (canAsk) void assistant.runAiCorrection(true);
      }}
    >
      <input
        ref={ref}
        aria-label="Что ещё изменить?"
        placeholder={tone === CUSTOM_TONE ? "Опишите свой стиль…" : question}
        maxLength={500}
        value={instructions}
        disabled={state.applying}
        onChange={(event) => assistant.patch({ instructions: event.target.value })}
      />
      <IconButton type="submit" size="small" icon={ArrowUpGlyph} label="Применить инструкцию" disabled={!canAsk} />
    </form>
  );
}

function LanguageChoice(props: { chosen: string; recent: readonly string[]; onChoose(language: string): void }) {
  const { chosen, recent, onChoose } = props;
  const [query, setQuery] = useState("");
  const typed = query.trim();
  return (
    <>
      <TextField
        label="Язык текста"
        aria-label="Введите любой язык"
        placeholder="Введите любой язык…"
        maxLength={MAX_LANGUAGE_NAME}
        value={query}
        onChange={(event) => setQuery(event.target.value)}
        onKeyDown={(event) => {
          if (event.key !== "Enter" || event.nativeEvent.isComposing || !typed) return;
          // The key would go on to press the trigger, which gets the focus back.
          event.preventDefault();
          onChoose(typed);
        }}
      />
      {typed && (
        <Button size="small" onClick={() => onChoose(typed)}>
          <span>Использовать «{typed}»</span>
        </Button>
      )}
      <button type="button" className="aiChip" aria-pressed={chosen === ""} onClick={() => onChoose("")}>
        {NO_TRANSLATION}
      </button>
      <p className="aiNote">Недавние языки — первыми</p>
      <div className="aiSettings">
        {distinctLanguages([...recent, ...aiLanguagePresets.map(({ value }) => value)]).map((language) => (
          <button
            key={language}
            type="button"
            className="aiChip"
            aria-pressed={isSameLanguage(language, chosen)}
            onClick={() => onChoose(language)}
          >
            {aiLanguageLabel(language)}
          </button>
        ))}
      </div>
    </>
  );
}
