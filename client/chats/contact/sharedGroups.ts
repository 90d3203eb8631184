import type { ConversationSummary } from "../../records/conversation.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";

export const sharedGroups = defineSlice("sharedGroups", "account", () => ({
  /** Nothing for a user until the first load has ended; later loads leave the list standing meanwhile. */
  sharedGroupsByUser: {} as Readonly<Record<string, readonly ConversationSummary[] | undefined>>,
}));

export function forgetSharedGroup(app: AppRuntime, conversationId: string): void {
  app.slice(sharedGroups).set(({ sharedGroupsByUser }) => ({
    sharedGroupsByUser: Object.fromEntries(
      Object.entries(sharedGroupsByUser).map(([userId, groups]) => [
        userId,
        groups?.filter(({ id }) => id !== conversationId),
      ]),
    ),
  }));
}
