/*
 * Draws the dialog in which a user complains about a person or an AI answer. Who is concerned and
 * whether sending is under way come from the safety slice, while the reason and the details are
 * local state and vanish with the dialog. The button hands both to `submitReport`.
 */
import { useId, useState } from "react";
import { Button } from "../../look/controls/Button.tsx";
import { Radio } from "../../look/controls/Choice.tsx";
import { Dialog } from "../../look/overlays/Dialog.tsx";
import type { ReportReason } from "../../records/moderation.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { reportReasonLabels, reportReasonOptions } from "./reportReasons.ts";
import { safetyState } from "./safetyState.ts";
import "./ReportDialog.css";

/**
 * The browser counts UTF-16 units, so most emoji take two or more of the 2000.
 */
const MAX_DETAILS_LENGTH = 2000;

export function ReportDialog({ onClose }: { onClose(): void }) {
  const { safety } = useApp().do;
  const targetIsAI = useSlice(safetyState, (state) => state.reportTarget?.targetIsAI ?? false);
  // While this is true the dialog can't be dismissed and the details are read-only, so the text on
  // screen stays the one that was sent.
  const busy = useSlice(safetyState, (state) => state.reportSubmitting);
  // The default is used on the first render alone: if `targetIsAI` changed while the dialog is
  // mounted, the reason would stay as it was.
  const [reason, setReason] = useState<ReportReason>(targetIsAI ? "unsafe_ai_output" : "harassment");
  const [details, setDetails] = useState("");
  // The shared name makes the radios one group for the browser, and a unique one keeps them apart
  // from other groups on the page.
  const group = useId();
  return (
    <Dialog
      title={targetIsAI ? "Пожаловаться на ответ AI" : "Пожаловаться"}
      closeLabel="Закрыть"
      dismissible={!busy}
      onClose={onClose}
      footer={
        <Button variant="primary" busy={busy} onClick={() => void safety.submitReport(reason, details)}>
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
            onChange={() => setReason(option)}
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
        onChange={(event) => setDetails(event.target.value)}
      />
    </Dialog>
  );
}
