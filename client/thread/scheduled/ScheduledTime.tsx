import { TextButton } from "../../look/controls/Button.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import { schedule } from "../composerArea/composerButtons.ts";
import { openComposerPanel } from "../composerArea/composerView.ts";
import { schedulePlanner } from "./plannerState.ts";
import { scheduledMessageLabel } from "./scheduleTexts.ts";
import { useScheduleQueue } from "./useScheduleQueue.ts";

/** When the message that is being changed goes out. As long as this is shown, the edit hears that it has gone. */
export function ScheduledTime({ conversationId }: { conversationId: string }) {
  const app = useApp();
  // Enter saves what was chosen in the form, too.
  const label = useSlice(
    schedulePlanner,
    ({ sendAt, frequency }) => sendAt && scheduledMessageLabel({ next_send_at: sendAt, frequency }),
  );
  useScheduleQueue(conversationId);
  if (!label) return null;
  return (
    <TextButton title="Изменить время" onClick={() => openComposerPanel(app, schedule.id)}>
      {label}
    </TextButton>
  );
}
