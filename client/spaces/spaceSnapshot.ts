import { findConversation, listSpace } from "../conversations/list/conversationList.ts";
import type { ConversationSummary } from "../records/conversation.ts";
import type { SpaceSnapshot } from "../records/space.ts";
import { defineResource, type AppRuntime } from "../runtime/runtime.ts";
import { groupEntries, withGroupChanges, type GroupChanges } from "./snapshotMerge.ts";
import { openSpace, shownSpaceId } from "./spaceState.ts";

export const spaceFetches = defineResource("spaceFetches", "account", () => ({
  /** One for each request under way. */
  captures: new Set<GroupChanges>(),
  /** Counts the answers to changes: a reading that began before the latest may be older than it. */
  changes: 0,
}));

/** Changes of groups that arrive during the request are laid over its answer, which was built before them. */
export async function withSpaceSnapshotCapture<S extends SpaceSnapshot>(
  app: AppRuntime,
  fetch: () => Promise<S>,
): Promise<S> {
  const { captures } = app.resource(spaceFetches);
  const capture: GroupChanges = new Map();
  captures.add(capture);
  try {
    return withGroupChanges(await fetch(), capture);
  } finally {
    captures.delete(capture);
  }
}

/**
 * The list of spaces always takes the answer, the pages only while they show that space. What the answer lacks (a
 * roster has no groups, the groups no roster) stays as it is held.
 */
export function applySpaceSnapshot(app: AppRuntime, snapshot: SpaceSnapshot): void {
  listSpace(app, snapshot);
  if (shownSpaceId(app) !== snapshot.space.id) return;
  const { spaceSnapshot } = app.slice(openSpace).get();
  const held = spaceSnapshot?.space.id === snapshot.space.id ? spaceSnapshot : null;
  app.slice(openSpace).set({ spaceSnapshot: { ...held, ...snapshot } });
  // It takes tabs away, perhaps in the middle of a form.
  if (held?.current_user_role === "admin" && snapshot.current_user_role === "member") {
    app.do.status.setNotice(`Вы больше не администратор пространства «${snapshot.space.title}».`);
  }
}

/** Call it before a request that changes a group; what it returns gives that group to the chat list. */
export function expectSpaceGroup(app: AppRuntime, conversationId: string): (snapshot: SpaceSnapshot) => void {
  const upsertAnswer = app.do.conversations.expectConversation();
  return (snapshot) => {
    const chat = groupEntries(snapshot).find(({ conversation }) => conversation.id === conversationId)?.conversation;
    if (chat?.role && !chat.management_only) upsertAnswer(chat);
  };
}

/** For a group or channel that was created or updated. */
export function applyConversationToSpaceSnapshot(app: AppRuntime, chat: ConversationSummary): void {
  if (chat.discussion || (chat.type !== "group" && chat.type !== "channel")) return;
  noteGroupChange(app, chat.id, findConversation(app, chat.id) ?? chat);
}

export function noteGroupChange(app: AppRuntime, id: string, chat: ConversationSummary | null): void {
  for (const capture of app.resource(spaceFetches).captures) capture.set(id, chat);
  const held = app.slice(openSpace).get().spaceSnapshot;
  if (!held) return;
  if (chat?.space_id === held.space.id || groupEntries(held).some(({ conversation }) => conversation.id === id)) {
    app.slice(openSpace).set({ spaceSnapshot: withGroupChanges(held, new Map([[id, chat]])) });
  }
}
