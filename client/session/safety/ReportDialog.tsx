import { useId } from "react";
import { useOldTyped } from "../../frame/forms/oldTyped.ts";
import { Button } from "../../look/controls/Button.tsx";
import { Radio } from "../../look/controls/Choice.tsx";
import { Dialog } from "../../look/overlays/Dialog.tsx";
import type { ReportReason } from "../../records/moderation.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { reportReasonLabels, reportReasonOptions } from "./reportReasons.ts";
import { safetyState } from "./safetyState.ts";
import "./ReportDialog.css";

const MAX_DETAILS_LENGTH = 2000;

export function ReportDialog() {
  const { safety } = useApp().do;
  const target = useSlice(safetyState, (state) => state.reportTarget);
  const targetIsAI = target?.targetIsAI ?? false;
  const busy = useSlice(safetyState, (state) => state.reportSubmitting);
  const { typed, type, forget } = useOldTyped<{ reason: ReportReason; details: string }>(`report:${target?.targetId}`);
  const { reason = targetIsAI ? "unsafe_ai_output" : "harassment", details = "" } = typed;
  const group = useId();

  async function submit() {
    if (target && (await safety.submitReport(target, reason, details))) forget();
  }

  return (
    <Dialog
      title={targetIsAI ? "Пожаловаться на ответ AI" : "Пожаловаться"}
      closeLabel="Закрыть"
      dismissible={!busy}
      onClose={safety.closeReportDialog}
      footer={
        <Button variant="primary" busy={busy} onClick={() => void submit()}>
          {busy ? "Отправляем..." : "Отправить жалобу"}
        </Button>
      }
    >
      <div className="reportReasons" role="radiogroup" aria-label="Причина жалобы">
        {reportReasonOptions(targetIsAI).map((option) => (
          <Radio
            key={option}
            name={group}
            label={reportReasonLabels[option]}
            checked={option === reason}
            data-autofocus={option === reason || undefined}
            onChange={() => type({ reason: option })}
          />
        ))}
      </div>
      <textarea
        className="input reportDetails"
        aria-label="Дополнительные сведения"
        placeholder="Дополнительные сведения (необязательно)"
        rows={3}
        maxLength={MAX_DETAILS_LENGTH}
        readOnly={busy}
        value={details}
        onChange={(event) => type({ details: event.target.value })}
      />
    </Dialog>
  );
}
