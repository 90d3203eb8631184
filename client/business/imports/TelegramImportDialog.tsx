import { useState } from "react";
import { useAskBeforeUnload } from "../../frame/forms/useAskBeforeUnload.ts";
import { StatusPill } from "../../look/administration/RecordRow.tsx";
import { bringIntoView } from "../../look/administration/useEditor.ts";
import { Button } from "../../look/controls/Button.tsx";
import { Checkbox } from "../../look/controls/Choice.tsx";
import { Dialog } from "../../look/overlays/Dialog.tsx";
import { countOf, plural } from "../../look/plural.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { Progress } from "../../look/status/Progress.tsx";
import type { TelegramImportJob } from "../../records/chatImport.ts";
import { useApp } from "../../runtime/context.ts";
import {
  DUPLICATES,
  formatByteSize,
  isUnderWay,
  MESSAGES,
  telegramImportStateText,
  telegramImportStatusLabel,
} from "./importRules.ts";
import type { TelegramImportDialogState } from "./importState.ts";
import { MappingFields } from "./MappingFields.tsx";

const PILL_STATES: Partial<Record<TelegramImportJob["status"], "active" | "waiting" | "error">> = {
  preview: "waiting",
  running: "waiting",
  completed: "active",
  failed: "error",
};

export function TelegramImportDialog({ staged }: { staged: TelegramImportDialogState }) {
  const { imports } = useApp().do;
  const [removesEmptyChats, setRemovesEmptyChats] = useState(false);
  const { target, fileName, fileSize, job, busy } = staged;
  const isForum = target.kind === "forum";
  const status = job?.status;
  const error = staged.error || job?.errors?.[0];
  const isFollowed = job && isUnderWay(job) && !staged.error;
  const close = () => void imports.cancelTelegramImport();
  useAskBeforeUnload(job ? status === "preview" : !error);
  return (
    <Dialog
      title={isForum ? "Импорт форума Telegram" : "Импорт истории Telegram"}
      label="Импорт Telegram"
      wide
      className="telegramImportDialog"
      dismissible={!busy}
      onClose={close}
      footer={
        <>
          <Button variant="quiet" disabled={busy} onClick={close}>
            Закрыть
          </Button>
          {status === "preview" && (
            <Button variant="primary" busy={busy} onClick={() => void imports.confirmTelegramImport()}>
              Начать импорт
            </Button>
          )}
          {status === "completed" && (
            <Button
              variant="danger"
              busy={busy}
              onClick={() => void imports.rollbackCurrentTelegramImport(removesEmptyChats)}
            >
              Откатить импорт
            </Button>
          )}
        </>
      }
    >
      <p className="importSource">
        <span>
          {fileName} · {job ? contentsText(job) : formatByteSize(fileSize)}
        </span>
        <StatusPill
          state={job ? (!isUnderWay(job) ? PILL_STATES[job.status] : "waiting") : error ? "error" : "waiting"}
        >
          {job ? telegramImportStatusLabel(job) : error ? "Ошибка" : "Загрузка"}
        </StatusPill>
      </p>
      {!job && !error && <UploadProgress fileSize={fileSize} />}
      {job && <Counts job={job} />}
      {job && status === "preview" && <MappingFields staged={staged} job={job} />}
      {job && status !== "preview" && (
        <section className="importState">
          <h3>Состояние импорта</h3>
          <p role="status">{telegramImportStateText(job)}</p>
          <p>
            Новые: {job.counts.imported_messages} · Дубли: {job.counts.duplicate_messages} · Ошибки:{" "}
            {job.counts.failed_messages} · Откат: {job.counts.rolled_back_messages}
          </p>
          {isFollowed && <Progress label="Ход импорта" />}
          {isFollowed && <p>Окно можно закрыть: импорт продолжится, а о его конце мы сообщим.</p>}
        </section>
      )}
      {error && (
        // It stands below the authors, of whom there may be hundreds.
        <Banner ref={bringIntoView} variant="danger">
          {error}
        </Banner>
      )}
      {status === "completed" && (
        <Checkbox
          label="Удалить пустые чаты, созданные только этим импортом"
          checked={removesEmptyChats}
          disabled={busy}
          onChange={setRemovesEmptyChats}
        />
      )}
    </Dialog>
  );
}

function UploadProgress({ fileSize }: { fileSize: number }) {
  return (
    <section className="importState">
      <h3>Загрузка архива</h3>
      <p>Оставьте окно открытым до окончания загрузки.</p>
      <Progress label="Прогресс загрузки" />
      <p>Загрузка… Размер архива: {formatByteSize(fileSize)}</p>
    </section>
  );
}

function Counts({ job: { counts } }: { job: TelegramImportJob }) {
  const facts = [
    [counts.imported_messages, "импортировано"],
    [counts.duplicate_messages, plural(counts.duplicate_messages, DUPLICATES)],
    [counts.restored_messages, "восстановлено"],
    [counts.backfilled_media, "медиа добавлено"],
  ] as const;
  return (
    <ul className="importCounts">
      {facts.map(([count, label]) => (
        <li key={label}>
          <b>{count}</b> {label}
        </li>
      ))}
    </ul>
  );
}

function contentsText({ counts }: TelegramImportJob): string {
  const messages = countOf(counts.messages, MESSAGES);
  return `${messages} · ${countOf(counts.media, ["вложение", "вложения", "вложений"])}`;
}
