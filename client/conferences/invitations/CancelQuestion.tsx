import { useId, useState } from "react";
import { repeats } from "../schedule/recurrenceRules.ts";
import { Button } from "../../look/controls/Button.tsx";
import { Radio } from "../../look/controls/Choice.tsx";
import type { ConferencePlanning } from "../../records/conferencePlan.ts";

export type CancelScope = "occurrence" | "future";

interface CancelQuestionProps {
  planning: ConferencePlanning;
  busy: boolean;
  onKeep: () => void;
  onCancel: (scope: CancelScope) => void;
}

export function CancelQuestion({ planning, busy, onKeep, onCancel }: CancelQuestionProps) {
  const group = useId();
  const hasNext = planning.next_occurrence !== undefined;
  const [scope, setScope] = useState<CancelScope>(hasNext ? "occurrence" : "future");
  return (
    <div className="cancelQuestion" role="alert">
      <strong>Отменить конференцию?</strong>
      {planning.schedule_version === 1 && repeats(planning.recurrence) && (
        <div role="radiogroup" aria-label="Какие встречи">
          <Radio
            name={group}
            label="Только ближайшую встречу"
            disabled={!hasNext}
            checked={scope === "occurrence"}
            onChange={() => setScope("occurrence")}
          />
          <Radio
            name={group}
            label="Все будущие встречи серии"
            checked={scope === "future"}
            onChange={() => setScope("future")}
          />
        </div>
      )}
      <p>Участники получат уведомление об отмене. Чат и история сохранятся.</p>
      <div className="buttonRow">
        <Button size="small" autoFocus disabled={busy} onClick={onKeep}>
          Сохранить встречу
        </Button>
        <Button size="small" variant="danger" busy={busy} onClick={() => onCancel(scope)}>
          Да, отменить
        </Button>
      </div>
    </div>
  );
}
