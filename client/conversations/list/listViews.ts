/*
 * Gives React components the sorted chats, a single chat and the unread counters, each read from
 * the list's slice through a selector. The visible chats have a follower for each use of the hook,
 * while the unread sums share one follower for the account, so several readers cost one step per
 * change.
 */
import { useMemo } from "react";
import type { ConversationSummary } from "../../records/conversation.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { defineResource, type AppRuntime } from "../../runtime/runtime.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import { useUserFacts, userFactsOf } from "../display/userFacts.ts";
import { openConversation } from "../history/openConversation.ts";
import { conversationList, findConversation } from "./conversationList.ts";
import { followList, unreadSums, visibleConversations, type UnreadTotals } from "./listProjectionsRules.ts";

/** The chats of the sidebar's filter and scope that match the query, pinned ones first. */
export function useVisibleConversations(query = ""): readonly ConversationSummary[] {
  const filter = useSlice(navigation, (place) => place.sidebarFilter);
  const scope = useSlice(navigation, (place) => place.sidebarScope);
  const me = useUserFacts();
  // The follower carries its last value from render to render; a new one starts with a build over
  // the whole list. `scope` and `me` are compared by identity, so an equal but new object costs
  // that too.
  const select = useMemo(
    () => followList(visibleConversations({ filter, scope, query }, me)),
    [filter, scope, query, me],
  );
  return useSlice(conversationList, select);
}

export function useConversation(id: string): ConversationSummary | undefined {
  const app = useApp();
  return useSlice(conversationList, () => findConversation(app, id));
}

export function useOpenConversation(): ConversationSummary | undefined {
  return useConversation(useSlice(openConversation, (open) => open.activeConversationId));
}

const unreadFollower = defineResource("unreadFollower", "account", (app) => {
  const me = userFactsOf(app);
  return { me, follow: followList(unreadSums(me)) };
});

/** The same object until a counter changes. Costs one step for each changed entry, however long the list is. */
export function totalUnread(app: AppRuntime): UnreadTotals {
  const me = userFactsOf(app);
  const follower = app.resource(unreadFollower);
  // Sums counted for other facts can't be stepped on from, so `me` and `follow` are replaced
  // together.
  if (follower.me !== me) Object.assign(follower, { me, follow: followList(unreadSums(me)) });
  return follower.follow(app.slice(conversationList).get());
}

export function useUnreadTotals(): UnreadTotals {
  const app = useApp();
  // Called so that the component renders again when the user facts change, which the list's slice
  // doesn't tell of.
  useUserFacts();
  return useSlice(conversationList, () => totalUnread(app));
}
