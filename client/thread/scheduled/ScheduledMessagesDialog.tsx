import { Dialog } from "../../look/overlays/Dialog.tsx";
import { Badge } from "../../look/status/Badge.tsx";
import { useSlice } from "../../runtime/context.ts";
import type { ComposerPanelProps } from "../composerArea/composerFacts.ts";
import { ScheduleForm } from "./ScheduleForm.tsx";
import { schedulePlanner } from "./plannerState.ts";
import { ScheduleQueue } from "./ScheduleQueue.tsx";
import { useScheduleQueue } from "./useScheduleQueue.ts";
import "./ScheduledMessagesDialog.css";

const TITLE = "Запланированные сообщения";

export function ScheduledMessagesDialog({ facts: { conversationId }, onClose }: ComposerPanelProps) {
  const count = useSlice(schedulePlanner, ({ queue }) => queue?.length ?? 0);
  // A failure is told here, so the dialog stays until the answer has come.
  const isChanging = useSlice(schedulePlanner, (planner) => planner.isChanging);
  useScheduleQueue(conversationId);

  return (
    <Dialog
      wide
      className="scheduleDialog"
      label={TITLE}
      title={
        <>
          {TITLE}
          <Badge variant="muted" role="img" aria-label={`Запланированных сообщений: ${count}`}>
            {count}
          </Badge>
        </>
      }
      closeLabel="Закрыть"
      dismissible={!isChanging}
      onClose={onClose}
    >
      {/* Where the focus begins, and on a narrow screen the top */}
      <ScheduleForm />
      <ScheduleQueue onEditStarted={onClose} />
    </Dialog>
  );
}
