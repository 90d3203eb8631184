import { composerState } from "../../conversations/drafts/composerState.ts";
import { useSlice } from "../../runtime/context.ts";
import { editedScheduleId } from "./scheduledEdit.ts";

export function useEditedScheduleId(): string {
  return useSlice(composerState, ({ composerEditingMessageId }) => editedScheduleId(composerEditingMessageId));
}
