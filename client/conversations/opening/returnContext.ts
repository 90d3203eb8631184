import type { SpaceSettingsTab } from "../../records/space.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";
import type { ThreadViewport } from "../history/openConversation.ts";

/** Where a direct chat was opened from. */
export interface ChatOrigin {
  readonly sourceConversationId: string;
  readonly sourceMessageId?: string;
  readonly viewport: ThreadViewport | null;
  /** It was the list of members on that group's page. */
  readonly reopenGroupDetails?: boolean;
}

export interface SpacePagePlace {
  readonly spaceId: string;
  readonly tab?: SpaceSettingsTab;
}

declare module "../../runtime/runtime.ts" {
  interface Announcements {
    /** The way back from a chat, or a chat that cannot open, leads to its space's page. */
    spacePageWanted: SpacePagePlace;
  }
}

/** The ways back. Each holds while its chat is the open one, and goes when another is chosen from the list. */
export const returnContext = defineSlice("returnContext", "account", () => ({
  dmReturnContext: null as (ChatOrigin & { readonly dmConversationId: string }) | null,
  /** The shared group that was opened from a person's page. */
  contactReturnContext: null as { userId: string; conversationId: string } | null,
  spaceReturnContext: null as (SpacePagePlace & { readonly conversationId: string }) | null,
}));

/** One way at most leads back from the open chat; without one, none does. */
export function setWayBack(app: AppRuntime, way?: Partial<ReturnType<typeof returnContext.initial>>): void {
  app.slice(returnContext).set({ ...returnContext.initial(), ...way });
}

/** The empty text where the chat has no way back. */
export function contextBackLabel(ways: ReturnType<typeof returnContext.initial>, conversationId: string): string {
  if (ways.dmReturnContext?.dmConversationId === conversationId) {
    return ways.dmReturnContext.reopenGroupDetails ? "К настройкам группы" : "Назад к чату";
  }
  if (ways.contactReturnContext?.conversationId === conversationId) return "К профилю контакта";
  return ways.spaceReturnContext?.conversationId === conversationId ? "К настройкам пространства" : "";
}
