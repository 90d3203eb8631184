import { formatDateTime } from "../../core/dates/shortDateRules.ts";
import { RecordRow } from "../../look/administration/RecordRow.tsx";
import { Button } from "../../look/controls/Button.tsx";
import { Dialog } from "../../look/overlays/Dialog.tsx";
import { countOf } from "../../look/plural.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { Chip } from "../../look/status/Chip.tsx";
import { useApp } from "../../runtime/context.ts";
import { DUPLICATES } from "./importRules.ts";
import { chatImports, type RollbackDialogState } from "./importState.ts";

const MOMENT = { day: "numeric", month: "short", hour: "2-digit", minute: "2-digit" } as const;

export function RollbackDialog({ rollback }: { rollback: RollbackDialogState }) {
  const app = useApp();
  const { jobs, busyJobId, error } = rollback;
  const busy = busyJobId !== "";
  const close = () => app.slice(chatImports).set({ rollback: null });
  return (
    <Dialog
      title="Откат импорта Telegram"
      onClose={close}
      footer={
        <Button variant="quiet" data-autofocus onClick={close}>
          Закрыть
        </Button>
      }
    >
      <p className="importSource">
        <span>Доступны импорты за последние 5 дней. Обычные сообщения Velmo не изменятся.</span>
        <Chip>5 дней</Chip>
      </p>
      <ul className="rollbackList">
        {jobs.map(({ id, mode, completed_at: completedAt, counts }) => (
          <RecordRow
            key={id}
            title={formatDateTime(completedAt, MOMENT) || "Импорт Telegram"}
            lines={
              <small>
                {mode === "forum" ? "Форум" : "Чат"} · {counts.imported_messages} импортировано ·{" "}
                {countOf(counts.duplicate_messages, DUPLICATES)} · {counts.restored_messages} восстановлено
              </small>
            }
          >
            <div className="recordActions">
              <Button
                variant="danger"
                size="small"
                busy={id === busyJobId}
                disabled={busy}
                onClick={() => void app.do.imports.rollbackTelegramImportJob(id)}
              >
                {id === busyJobId ? "Откат…" : "Откатить"}
              </Button>
            </div>
          </RecordRow>
        ))}
      </ul>
      {error && <Banner variant="danger">{error}</Banner>}
    </Dialog>
  );
}
