import { Button, TextButton } from "../../../look/controls/Button.tsx";
import { TextAreaField } from "../../../look/controls/Field.tsx";
import { PillSelect } from "../../../look/controls/PillSelect.tsx";
import { Segments } from "../../../look/controls/Segments.tsx";
import { RefreshGlyph, SparkleGlyph } from "../../../look/icons/glyphs.ts";
import { plural } from "../../../look/plural.ts";
import { Banner } from "../../../look/status/Banner.tsx";
import { awaitsPicture, isReconciling, isUnsettled, jobFailureText } from "../jobs/imageJobRules.ts";
import type { PhotoAi } from "./usePhotoAi.ts";
import "./AiPhotoEditPanel.css";

interface PhotoAiProps {
  ai: PhotoAi;
  editable: boolean;
}

const SIDES = [
  { value: "before", label: "До" },
  { value: "after", label: "После" },
];

export function AiPhotoEditPanel({ ai, editable }: PhotoAiProps) {
  const { capabilities, operation, acting, error } = ai;
  const job = operation?.pending.job;
  const tokens = job?.weighted_tokens ?? 0;
  const isWaiting = awaitsPicture(operation);
  const isLocked = acting || isUnsettled(operation);
  const payer = capabilities?.spaces?.find(({ id }) => id === ai.spaceId);
  const failure = jobFailureText(operation);
  const check = <TextButton onClick={ai.refresh}>Проверить статус</TextButton>;

  return (
    <section className="card aiPhoto scrolls" aria-label="Редактирование с ИИ">
      <TextAreaField
        label={
          <>
            <SparkleGlyph size="small" />
            Что изменить на фото
          </>
        }
        ref={takeFocus}
        rows={2}
        maxLength={4000}
        placeholder="Например: убери предметы на заднем плане"
        value={ai.prompt}
        disabled={isLocked}
        onChange={(event) => ai.choose({ prompt: event.target.value })}
      />
      <Button
        variant={operation?.result ? undefined : "primary"}
        icon={operation?.result ? RefreshGlyph : undefined}
        busy={acting || isWaiting}
        disabled={isLocked || !editable || !capabilities?.enabled || !payer || !ai.prompt.trim()}
        onClick={ai.start}
      >
        {isWaiting ? "Создаём…" : operation?.result ? "Создать ещё" : "Создать"}
      </Button>
      <div className="aiPhotoPrice">
        {!capabilities?.owning_space_id && (
          <PillSelect
            label="Оплачивает"
            aria-label="Платящее пространство"
            value={payer?.id ?? ""}
            disabled={isLocked}
            onChange={(event) => ai.choose({ spaceId: event.target.value })}
          >
            <option value="">Выберите пространство</option>
            {capabilities?.spaces?.map(({ id, title }) => (
              <option key={id} value={id}>
                {title}
              </option>
            ))}
          </PillSelect>
        )}
        <p>
          Каждый созданный результат расходует токены{" "}
          {payer ? `пространства ${payer.title}` : "выбранного пространства"}.
        </p>
        {job?.charged && (
          <p role="status">
            Списано {tokens.toLocaleString("ru-RU")} {plural(tokens, ["токен", "токена", "токенов"])}. Сравнение,
            применение и отправка бесплатны.
          </p>
        )}
      </div>
      {operation?.result && (
        <Segments
          label="Сравнение результата"
          options={SIDES}
          value={ai.showsResult ? "after" : "before"}
          onChange={(side) => ai.choose({ showsResult: side === "after" })}
        />
      )}
      {isWaiting && error && (
        <Banner variant="warning">
          Запрос мог быть принят. Если продолжить без ИИ, его завершение и оплата всё равно будут учтены.
        </Banner>
      )}
      {ai.isStale && !acting && (
        <Banner variant="warning">
          Фото уже изменилось. Результат сохранён для просмотра и не будет применён к другой версии.
        </Banner>
      )}
      {isReconciling(operation) && (
        <Banner variant="warning" action={!error && check}>
          Проверяем завершение и расход у провайдера. Резерв сохранён; повторного платного запроса не будет.
        </Banner>
      )}
      {failure && <Banner variant="danger">{failure} Резерв освобождён.</Banner>}
      {error && (
        <Banner variant="danger" action={isUnsettled(operation) && check}>
          {error}
        </Banner>
      )}
    </section>
  );
}

/** The ways out of the tool. They stand where the other tools were. */
export function AiPhotoActions({ ai, editable }: PhotoAiProps) {
  const { operation, acting } = ai;
  const hasResult = operation?.result !== undefined;
  return (
    <div className="mediaTools aiPhotoActions" role="group" aria-label="Завершить редактирование с ИИ">
      <Button variant="quiet" disabled={acting || (awaitsPicture(operation) && !ai.error)} onClick={ai.discard}>
        {hasResult ? "Не применять и вернуться" : isUnsettled(operation) ? "Вернуться без ИИ" : "К инструментам"}
      </Button>
      {hasResult && (
        <Button variant="primary" disabled={ai.isStale || acting || !editable} onClick={ai.apply}>
          Применить и вернуться
        </Button>
      )}
    </div>
  );
}

function takeFocus(field: HTMLElement | null) {
  field?.focus({ preventScroll: true });
}
