import { type ReactNode, useRef } from "react";
import { useStore } from "zustand";
import { Button, TextButton } from "../../../look/controls/Button.tsx";
import { TextAreaField } from "../../../look/controls/Field.tsx";
import { FileInput } from "../../../look/controls/FileInput.tsx";
import { Segments } from "../../../look/controls/Segments.tsx";
import { ChevronDownGlyph, SparkleGlyph } from "../../../look/icons/glyphs.ts";
import { Banner } from "../../../look/status/Banner.tsx";
import { Spinner } from "../../../look/status/Spinner.tsx";
import { MAX_AI_TEXT, postPurposeOptions } from "./aiPresetRules.ts";
import { PresetSelect } from "./AiSettings.tsx";
import { ComposerAiPopover } from "./ComposerAiPopover.tsx";
import { COVER_TYPES, MAX_COVER_BYTES, type PostCover } from "./usePostCover.ts";
import type { WritingAssistant } from "./WritingAssistant.ts";

interface CoverFormProps {
  assistant: WritingAssistant;
  cover: PostCover;
  chatTitle: string;
}

interface PostFormProps extends CoverFormProps {
  settings: ReactNode;
  showsImageTab: boolean;
  onTab(showsImageTab: boolean): void;
}

/** What the post is to say, and what it is to show. */
export function PostForm({ settings, showsImageTab, onTab, ...coverForm }: PostFormProps) {
  const { assistant, cover } = coverForm;
  const { drafts, notes, applying } = useStore(assistant.view);
  const { source = notes, result, format } = drafts.post;
  const imageLabel = (
    <span className="aiTabLabel">
      {cover.busy && <Spinner />}
      Изображение
    </span>
  );

  return (
    <div className="aiPostForm">
      <Segments
        label="Настройка поста"
        options={[
          { value: "text", label: "Текст", disabled: applying },
          { value: "image", label: imageLabel, disabled: applying },
        ]}
        value={showsImageTab ? "image" : "text"}
        onChange={(tab) => onTab(tab === "image")}
      />
      {showsImageTab ? (
        <CoverForm {...coverForm} />
      ) : (
        <>
          <details className="aiBrief" open={result === ""}>
            <summary>
              Ваш запрос
              <ChevronDownGlyph size="small" />
            </summary>
            <textarea
              className="input"
              rows={5}
              aria-label="Ваш запрос"
              placeholder="О чём рассказать и что читатели должны сделать?"
              maxLength={MAX_AI_TEXT}
              value={source}
              disabled={applying}
              onChange={(event) => assistant.patch({ source: event.target.value })}
            />
          </details>
          <div className="aiSettings">
            <PresetSelect
              label="Формат"
              name="Формат поста"
              options={postPurposeOptions}
              value={format}
              disabled={applying}
              onChange={(purpose) => assistant.patch({ format: purpose })}
            />
            <ComposerAiPopover label="Стиль" title="Стиль поста" disabled={applying}>
              {() => settings}
            </ComposerAiPopover>
          </div>
          <p className="aiNote">Изменения относятся только к тексту. Изображение сохранится.</p>
        </>
      )}
    </div>
  );
}

function CoverForm({ assistant, cover, chatTitle }: CoverFormProps) {
  const { drafts, applying } = useStore(assistant.view);
  const picker = useRef<HTMLInputElement>(null);
  const { result } = drafts.post;

  function upload(uploaded: File) {
    const fits = COVER_TYPES.includes(uploaded.type) && uploaded.size <= MAX_COVER_BYTES;
    assistant.showError(fits ? "" : "Выберите PNG, JPEG или WebP до 20 МБ.");
    if (fits) cover.choose({ uploaded, isIncluded: true, outdated: undefined });
  }

  return (
    <>
      <p className="aiNote">Изображение необязательно. Его создание не меняет текст поста.</p>
      <div className="aiSettings">
        <Button size="small" disabled={applying} onClick={() => picker.current?.click()}>
          Загрузить изображение
        </Button>
        {(cover.isIncluded || cover.image) && (
          <Button variant="quiet" size="small" disabled={applying} onClick={() => cover.include(!cover.isIncluded)}>
            {cover.isIncluded ? "Убрать изображение" : "Использовать готовое изображение"}
          </Button>
        )}
        <FileInput ref={picker} accept={COVER_TYPES.join()} hidden onFile={upload} />
      </div>
      <TextAreaField
        label="Что изобразить?"
        aria-label="Запрос для изображения"
        placeholder="Сюжет, детали и стиль изображения…"
        rows={3}
        maxLength={MAX_AI_TEXT}
        value={cover.prompt}
        disabled={applying}
        onChange={(event) => cover.choose({ prompt: event.target.value })}
      />
      <TextButton disabled={applying || !result.trim()} onClick={() => cover.choose({ prompt: result })}>
        Взять за основу текст поста
      </TextButton>
      <Button wide icon={SparkleGlyph} disabled={applying || !cover.canGenerate} onClick={cover.generate}>
        {cover.hasGenerated ? "Создать другое изображение" : "Создать изображение"}
      </Button>
      <p className="aiNote">{availabilityText(cover, chatTitle)}</p>
      {cover.busy && (
        <p className="aiStatus" role="status">
          <Spinner />
          Создаём изображение… Можно закрыть редактор и вернуться.
        </p>
      )}
      {cover.error && (
        <Banner variant={cover.canCheck ? "warning" : "danger"} role="alert">
          {cover.error} {cover.canCheck && <TextButton onClick={cover.refresh}>Проверить результат</TextButton>}
        </Banner>
      )}
    </>
  );
}

function availabilityText({ loading, capabilities }: PostCover, chatTitle: string): string {
  if (loading) return "Проверяем доступность…";
  if (!capabilities?.can_generate || !capabilities.owning_space_id) {
    return "Генерация сейчас недоступна. Можно загрузить изображение или оставить только текст.";
  }
  const payer = capabilities.spaces?.find(({ id }) => id === capabilities.owning_space_id);
  return `Генерация расходует токены пространства «${payer?.title ?? chatTitle}».`;
}
