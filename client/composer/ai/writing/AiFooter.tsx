import { useStore } from "zustand";
import { Button, TextButton } from "../../../look/controls/Button.tsx";
import { InfoCircleGlyph } from "../../../look/icons/glyphs.ts";
import { Banner } from "../../../look/status/Banner.tsx";
import { Spinner } from "../../../look/status/Spinner.tsx";
import { isTooLongForAi } from "./aiPresetRules.ts";
import {
  type AssistantState,
  hasComposerChanged,
  isReadyToApply,
  isStale,
  textToSend,
  type WritingAssistant,
} from "./WritingAssistant.ts";

interface AiFooterProps {
  assistant: WritingAssistant;
  /** The post is to have a cover, and there is none yet. */
  awaitsCover: boolean;
  applyDisabled: boolean;
  /** Given while the post's image tab is shown. */
  onLeaveImageTab?(): void;
  onApply(): void;
  onCancel(): void;
}

const TEXTS = {
  text: {
    run: "Исправить текст",
    running: "Исправляем текст…",
    apply: "Заменить текст",
    hint: "Изменится только черновик",
  },
  post: {
    run: "Создать текст",
    running: "Готовим текст поста…",
    apply: "Добавить в черновик",
    hint: "Пост останется черновиком",
  },
};

export function AiFooter({ assistant, awaitsCover, applyDisabled, onLeaveImageTab, onApply, onCancel }: AiFooterProps) {
  const state = useStore(assistant.view);
  const { running, applying } = state;
  const texts = TEXTS[state.mode];
  const hasResult = state.drafts[state.mode].result !== "";
  const stale = isStale(state);
  const needsRun = stale || !hasResult;
  const text = textToSend(state);
  // A text that grows past the limit disables the button, and that needs its reason too.
  const error = state.error || (isTooLongForAi(text) ? "Для обработки сократите текст до 4000 символов." : "");

  return (
    <footer>
      {error && <Banner variant="danger">{error}</Banner>}
      <div className="aiNotes">
        <div role="status">
          {running ? (
            <p className="aiStatus">
              <Spinner />
              {texts.running}
              <TextButton onClick={onCancel}>Отменить</TextButton>
            </p>
          ) : stale ? (
            <Warning>{staleText(state)}</Warning>
          ) : (
            !hasResult &&
            !onLeaveImageTab && <p className="aiStatus">Нажмите «{texts.run}», чтобы получить результат.</p>
          )}
          {awaitsCover && <Warning>Дождитесь изображения или уберите его из поста.</Warning>}
        </div>
        <p className="aiNote">{texts.hint}</p>
      </div>
      {onLeaveImageTab ? (
        needsRun && <Button onClick={onLeaveImageTab}>Перейти к тексту</Button>
      ) : (
        <Button
          variant={needsRun ? "primary" : undefined}
          disabled={applying || running || !text.trim() || isTooLongForAi(text)}
          onClick={() => void assistant.runAiCorrection()}
        >
          {stale ? "Обновить текст" : hasResult ? "Другой вариант текста" : texts.run}
        </Button>
      )}
      {hasResult && (
        <Button
          variant={stale ? undefined : "primary"}
          busy={applying}
          disabled={!isReadyToApply(state) || applyDisabled || awaitsCover}
          onClick={onApply}
        >
          {applying ? "Сохраняем…" : texts.apply}
        </Button>
      )}
    </footer>
  );
}

function Warning({ children }: { children: string }) {
  return (
    <p className="aiStatus aiStatus-warning">
      <InfoCircleGlyph size="small" />
      {children}
    </p>
  );
}

function staleText(state: AssistantState): string {
  if (!hasComposerChanged(state)) return "Настройки изменены. Нажмите «Обновить текст».";
  return state.mode === "text" && !state.composerText.trim()
    ? "Введите текст в поле сообщения, чтобы обновить вариант."
    : "Текст в сообщении изменён. Нажмите «Обновить текст».";
}
