import { useEffect, useLayoutEffect } from "react";
import { useApp, useSlice } from "../../runtime/context.ts";
import { schedulePlanner } from "./plannerState.ts";
import { loadScheduledMessages, openSchedulePlanner } from "./schedulePlanner.ts";
import { useEditedScheduleId } from "./useEditedScheduleId.ts";

/** Opens the planner, and reads the chat's queue whenever that may have changed. */
export function useScheduleQueue(conversationId: string): void {
  const app = useApp();
  const revision = useSlice(schedulePlanner, (planner) => planner.scheduledMessagesRevision);
  const editedId = useEditedScheduleId();
  useLayoutEffect(() => openSchedulePlanner(app), [app, conversationId, editedId]);
  useEffect(() => void loadScheduledMessages(app), [app, conversationId, revision]);
}
