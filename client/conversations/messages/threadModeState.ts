import type { Message } from "../../records/message.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";

/** What the user does in the open chat besides reading and writing. */
export const threadModes = defineSlice("threadModes", "account", () => ({
  /** As they were when selected: a jump may take them out of the window. */
  selectedMessages: [] as readonly Message[],
  threadSearchOpen: false,
  /** The pinned message that the bar has come to. Any other means the first. */
  pinnedBarId: "",
}));

export function endThreadModes(app: AppRuntime): void {
  app.slice(threadModes).set(threadModes.initial());
}
