import type { Message } from "../../records/message.ts";
import { defineSlice } from "../../runtime/slice.ts";

/** The messages for which the user is choosing a chat; null while the picker is closed. */
export const forwardPicker = defineSlice("forwardPicker", "account", () => ({
  messages: null as readonly Message[] | null,
}));
