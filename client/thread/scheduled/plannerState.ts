import type { ScheduledMessage, ScheduleFrequency } from "../../records/scheduledMessage.ts";
import { defineSlice } from "../../runtime/slice.ts";

export const BLANK_PLANNER = {
  /** Null until the first answer. */
  queue: null as readonly ScheduledMessage[] | null,
  isChanging: false,
  /** A text may have been queued by a request that seemed to fail. */
  isInDoubt: false,
  loadError: "",
  error: "",
  /** Whose time the form holds; empty for a new message. */
  formFor: "",
  /** Empty as long as the time of an edited message is not known. */
  sendAt: "",
  frequency: "once" as ScheduleFrequency,
};

/** The queue of the open chat, and the form's time. The text is the composer's, where a scheduled one is edited too. */
export const schedulePlanner = defineSlice("schedulePlanner", "account", () => ({
  ...BLANK_PLANNER,
  /** Rises when the queue may have changed. */
  scheduledMessagesRevision: 0,
}));
