const PREFIX = "scheduled:";

/** As what the composer edits a scheduled message. Its draft is then one of an edit, and outlives a restart like it. */
export function scheduledEditId(scheduledId: string): string {
  return PREFIX + scheduledId;
}

/** Empty unless it is a scheduled message that is being edited. */
export function editedScheduleId(editingMessageId: string): string {
  return editingMessageId.startsWith(PREFIX) ? editingMessageId.slice(PREFIX.length) : "";
}
