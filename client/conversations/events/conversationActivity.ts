import type { MessageStream } from "../../records/message.ts";
import { defineSlice } from "../../runtime/slice.ts";
import type { ByConversation } from "../byConversation.ts";

export interface Typist {
  readonly userId: string;
  readonly expiresAt: string;
}

/** One typist a chat: the one heard of last. */
export const typing = defineSlice("typing", "account", () => ({
  typingByConversation: {} as ByConversation<Typist>,
}));

/** Answers that assistants are still writing. */
export const assistantStreams = defineSlice("assistantStreams", "account", () => ({
  aiStreams: {} as ByConversation<readonly MessageStream[]>,
}));

/** Grows whenever the server says that the members, the rights or the settings of the open group have changed. */
export const openGroupChanges = defineSlice("openGroupChanges", "account", () => ({ groupDetailsRevision: 0 }));
