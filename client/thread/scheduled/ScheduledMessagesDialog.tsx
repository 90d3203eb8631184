import { useState } from "react";
import { Dialog } from "../../look/overlays/Dialog.tsx";
import { Badge } from "../../look/status/Badge.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import type { ComposerPanelProps } from "../composerArea/composerFacts.ts";
import { ScheduleForm } from "./ScheduleForm.tsx";
import { queueChanged, schedulePlanner } from "./schedulePlanner.ts";
import { ScheduleQueue } from "./ScheduleQueue.tsx";
import { useScheduleQueue } from "./useScheduleQueue.ts";
import "./ScheduledMessagesDialog.css";

const TITLE = "Запланированные сообщения";

export function ScheduledMessagesDialog({ facts: { conversationId }, onClose }: ComposerPanelProps) {
  const app = useApp();
  const count = useSlice(schedulePlanner, ({ queue }) => queue?.length ?? 0);
  const [isLeaving, setLeaving] = useState(false);
  useScheduleQueue(conversationId);

  /** A failure is told here, so the dialog stays until the answer has come. */
  function leave() {
    if (!app.slice(schedulePlanner).get().isChanging) return onClose();
    setLeaving(true);
    void queueChanged(app).then((isChanged) => {
      if (isChanged) onClose();
      else setLeaving(false);
    });
  }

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
      dismissible={!isLeaving}
      onClose={leave}
    >
      <ScheduleQueue onEditStarted={onClose} />
      <ScheduleForm onLeave={leave} />
    </Dialog>
  );
}
