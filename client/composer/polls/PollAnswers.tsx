import { useId, useRef, type KeyboardEvent } from "react";
import { flushSync } from "react-dom";
import { TextButton } from "../../look/controls/Button.tsx";
import { Radio } from "../../look/controls/Choice.tsx";
import { FieldError } from "../../look/controls/Field.tsx";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { CloseGlyph, PlusGlyph } from "../../look/icons/glyphs.ts";
import { isBadOption, lengthOf, POLL_LIMITS, type PollDraft, withoutOption } from "./pollDraftRules.ts";

interface PollAnswersProps {
  draft: PollDraft;
  marksBadAnswers: boolean;
  error: string | undefined;
  onChange(draft: PollDraft): void;
}

const COUNTER_FROM = 80;

export function PollAnswers({ draft, marksBadAnswers, error, onChange }: PollAnswersProps) {
  const id = useId();
  const group = useRef<HTMLDivElement>(null);
  const { options } = draft;
  const isFull = options.length >= POLL_LIMITS.mostOptions;

  function focusAnswer(index: number) {
    group.current?.querySelectorAll<HTMLElement>(".input")[index]?.focus();
  }

  function addAnswer() {
    if (isFull) return;
    flushSync(() => onChange({ ...draft, options: [...options, ""] }));
    focusAnswer(options.length);
  }

  function removeAnswer(index: number) {
    flushSync(() => onChange(withoutOption(draft, index)));
    focusAnswer(Math.min(index, options.length - 2));
  }

  function goOnAtEnter(event: KeyboardEvent, index: number) {
    if (event.key !== "Enter" || event.nativeEvent.isComposing) return;
    event.preventDefault();
    if (index < options.length - 1) focusAnswer(index + 1);
    else if (options[index]?.trim()) addAnswer();
  }

  return (
    <div ref={group} className="pollAnswers" role="group" aria-labelledby={id}>
      <div className="pollFieldHead">
        <span id={id} className="fieldLabel">
          Варианты ответа
        </span>
        <small>
          {options.length}/{POLL_LIMITS.mostOptions}
        </small>
      </div>
      {draft.quiz && <span className="fieldHint">Отметьте один правильный ответ.</span>}
      {error && <FieldError>{error}</FieldError>}
      {options.map((option, index) => (
        <div key={index} className="pollAnswer">
          {draft.quiz ? (
            <Radio
              name={id}
              label={<span className="srOnly">Правильный ответ {index + 1}</span>}
              checked={draft.correct_option_index === index}
              onChange={() => onChange({ ...draft, correct_option_index: index })}
            />
          ) : (
            <b>{index + 1}</b>
          )}
          <input
            className="input"
            aria-label={`Ответ ${index + 1}`}
            aria-invalid={(marksBadAnswers && isBadOption(option)) || undefined}
            placeholder={`Вариант ${index + 1}`}
            autoComplete="off"
            value={option}
            onChange={({ target }) => onChange({ ...draft, options: options.with(index, target.value) })}
            onKeyDown={(event) => goOnAtEnter(event, index)}
          />
          <IconButton
            icon={CloseGlyph}
            size="small"
            label={`Удалить ответ ${index + 1}`}
            disabled={options.length <= POLL_LIMITS.fewestOptions}
            onClick={() => removeAnswer(index)}
          />
          {lengthOf(option) >= COUNTER_FROM && (
            <small>
              {lengthOf(option)}/{POLL_LIMITS.option}
            </small>
          )}
        </div>
      ))}
      <TextButton className="pollAdd" disabled={isFull} onClick={addAnswer}>
        <PlusGlyph size="small" />
        {isFull ? "Максимум 10 ответов" : "Добавить ответ"}
      </TextButton>
    </div>
  );
}
