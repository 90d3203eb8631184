import { isOnPremiseMode } from "../../core/config/runtimeConfig.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import { keepIfSame } from "../../records/sameRecord.ts";
import type { Space, SpaceRole, SpaceSnapshot } from "../../records/space.ts";
import { defineResource, type AppRuntime } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";
import { emptyListIndex, entriesShowing } from "./listIndexRules.ts";

/** "loading" and "retrying" appear only once a load has taken three seconds; "stale" follows a failure that may pass. */
export type HistoryLoadStatus = "idle" | "loading" | "stale" | "retrying";

/** Every chat of the user, newest activity first. Written only by `app.do.conversations`. */
export const conversationList = defineSlice("conversationList", "account", () => ({
  ...emptyListIndex(),
  /** The comments of posts that have been opened: chats like any other, but for having no row. */
  unlisted: {} as Readonly<Record<string, ConversationSummary | undefined>>,
  conversationListStatus: "idle" as HistoryLoadStatus,
  /** False until the server has answered once: an empty list then means "not known yet". */
  listLoaded: false,
  /** The list of the last run is shown meanwhile. Without either, the entries are only those that events brought. */
  listRestored: false,
  /** Why the last load failed; empty after a success. */
  listError: "",
}));

export const spaceList = defineSlice("spaceList", "account", () => ({
  spaces: [] as readonly Space[],
  /** The user's own, by space, as far as a roster has told. */
  ownRoles: {} as Readonly<Record<string, SpaceRole | undefined>>,
}));

export function listSpace(app: AppRuntime, { space, current_user_role: role }: SpaceSnapshot): void {
  app.slice(spaceList).set(({ spaces, ownRoles }) => ({
    ownRoles: keepIfSame(ownRoles, { ...ownRoles, [space.id]: role ?? ownRoles[space.id] }),
    spaces: spaces.some(({ id }) => id === space.id)
      ? keepIfSame(
          spaces,
          spaces.map((listed) => (listed.id === space.id ? space : listed)),
        )
      : [...spaces, space],
  }));
}

export function unlistSpace(app: AppRuntime, spaceId: string): void {
  app.slice(spaceList).set(({ spaces }) => ({ spaces: spaces.filter(({ id }) => id !== spaceId) }));
}

export function findSpace(app: AppRuntime, spaceId: string): Space | undefined {
  return app
    .slice(spaceList)
    .get()
    .spaces.find(({ id }) => id === spaceId);
}

/** An organisation's own server bills nobody. */
export function isSuspended(space: Space | undefined): boolean {
  return space?.billing_status === "suspended" && !isOnPremiseMode();
}

/** Outlives the entries: a muted chat that has left the list stays quiet when a message brings it back. */
export const muteStateByConversation = defineResource("muteState", "account", () => new Map<string, boolean>());

/** The chat itself, else a link entry that opens it. */
export function findConversation(app: AppRuntime, id: string): ConversationSummary | undefined {
  const list = app.slice(conversationList).get();
  return list.byId.get(id) ?? list.unlisted[id] ?? entriesShowing(list, id)[0];
}

export function resolveOpenConversationId(app: AppRuntime, entryId: string): string {
  return app.slice(conversationList).get().byId.get(entryId)?.open_conversation_id || entryId;
}
