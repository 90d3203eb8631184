import type { MessageVoice } from "../../records/message.ts";
import { defineSlice } from "../../runtime/slice.ts";

/** The voice note that plays on while its row comes and goes. */
export const voiceDock = defineSlice("voiceDock", "account", () => ({
  message: null as { id: string; voice: MessageVoice } | null,
  /** Each press of the row's button starts the player, also once it has ended. */
  presses: 0,
}));
