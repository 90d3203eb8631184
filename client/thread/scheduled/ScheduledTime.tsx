import { useEffect, useLayoutEffect } from "react";
import { TextButton } from "../../look/controls/Button.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import { schedule } from "../composerArea/commands/schedule.ts";
import { composerView } from "../composerArea/composerView.ts";
import { scheduledMessagesRevision } from "./feature.ts";
import { useEditedScheduleId } from "./scheduledEdit.ts";
import { loadScheduledMessages, openSchedulePlanner, schedulePlanner } from "./schedulePlanner.ts";
import { scheduledMessageLabel } from "./scheduleTexts.ts";

/** When the message that is being changed goes out. As long as this is shown, the edit hears that it has gone. */
export function ScheduledTime({ conversationId }: { conversationId: string }) {
  const app = useApp();
  const revision = useSlice(scheduledMessagesRevision, ({ count }) => count);
  const editedId = useEditedScheduleId();
  const edited = useSlice(schedulePlanner, ({ queue }) => queue?.find(({ id }) => id === editedId));
  useLayoutEffect(() => openSchedulePlanner(app, conversationId), [app, conversationId]);
  useEffect(() => void loadScheduledMessages(app), [app, conversationId, revision]);
  if (!edited) return null;
  return (
    <TextButton title="Изменить время" onClick={() => app.slice(composerView).set({ openPanel: schedule.id })}>
      {scheduledMessageLabel(edited)}
    </TextButton>
  );
}
