import { useEffect, useLayoutEffect } from "react";
import { useApp, useSlice } from "../../runtime/context.ts";
import { scheduledMessagesRevision } from "./feature.ts";
import { useEditedScheduleId } from "./useEditedScheduleId.ts";
import { loadScheduledMessages, openSchedulePlanner } from "./schedulePlanner.ts";

/** Opens the planner for this chat, and reads its queue whenever that may have changed. */
export function useScheduleQueue(conversationId: string): void {
  const app = useApp();
  const revision = useSlice(scheduledMessagesRevision, ({ count }) => count);
  const editedId = useEditedScheduleId();
  useLayoutEffect(() => openSchedulePlanner(app, conversationId), [app, conversationId, editedId]);
  useEffect(() => void loadScheduledMessages(app), [app, conversationId, revision]);
}
