import { startPeriodicTask } from "../../core/scheduling/periodicTask.ts";
import type { RealtimeEventHandler } from "../../frame/contributions.ts";
import { payloadOf } from "../../frame/realtime/payloads.ts";
import type { Message } from "../../records/message.ts";
import type { RealtimeEvent } from "../../records/realtimeEvent.ts";
import { defineResource, type AppRuntime, type Effect, type Feature } from "../../runtime/runtime.ts";
import { currentLogin, currentUserId } from "../../session/login.ts";
import { isAdmitted } from "../../session/terms/termsState.ts";
import { runCoalesced } from "../events/sessionLanes.ts";
import { HISTORY_PAGE_SIZE } from "../history/initialWindow.ts";
import { openConversation } from "../history/openConversation.ts";
import { recheckLoadedPages } from "../history/recheckLoadedPages.ts";
import { findConversation } from "../list/conversationList.ts";
import { isPageHidden } from "../polling.ts";
import { entryFromHere } from "./discussionHandlers.ts";
import { clearDiscussionStep, currentStep, pushDiscussionStep } from "./discussionHistory.ts";
import { DISCUSSION_EVENTS, openDiscussionId } from "./discussionSigns.ts";
import { openDiscussionState } from "./openDiscussionState.ts";
import { refreshCommentMentionCounters } from "./refreshCommentMentionCounters.ts";

const SOURCE_REFRESH_MS = 15_000;

/** Left for another chat. A sheet that stood over it may still step back onto its place in the history. */
const abandoned = defineResource("abandonedDiscussion", "account", () => ({ discussionId: "" }));

/** Whatever has made a discussion the open chat, it gets its way back and its post; and loses them with its place. */
const followOpenChat: Effect = {
  id: "discussions.followOpenChat",
  inputs: (app) => [openDiscussionId(app), isAdmitted(app)],
  run(app) {
    const state = app.slice(openDiscussionState);
    const id = openDiscussionId(app);
    const left = shownEntry(app);
    if (left && left.discussionId !== id) {
      state.set({ shownDiscussion: null });
      app.resource(abandoned).discussionId = left.discussionId;
      if (currentStep().velmoDiscussion) clearDiscussionStep();
    }
    const source = findConversation(app, id)?.discussion;
    if (!source || !isAdmitted(app)) return;
    if (app.resource(abandoned).discussionId === id) app.resource(abandoned).discussionId = "";
    if (!shownEntry(app)) {
      const { parent_conversation_id: parentChannelId = "", parent_message_id: sourcePostId = "" } = source;
      const entry = entryFromHere(app, id, { parentChannelId, sourcePostId });
      pushDiscussionStep(entry);
      state.set({ shownDiscussion: { entry } });
    }
    const hasPost = () => Boolean(state.get().shownDiscussion?.post);
    const refresh = () => (!hasPost() || !isPageHidden()) && app.do.discussions.refreshDiscussionSource();
    const task = startPeriodicTask(refresh, SOURCE_REFRESH_MS, { immediate: !hasPost() });
    return () => task.stop();
  },
};

const followBrowserHistory: Effect = {
  id: "discussions.followBrowserHistory",
  inputs: (app) => [isAdmitted(app)],
  run(app) {
    if (!isAdmitted(app)) return;
    function onMove() {
      const { velmoDiscussion: entry } = currentStep();
      if (!entry) void app.do.discussions.returnFromDiscussion();
      else if (entry.discussionId === app.resource(abandoned).discussionId) clearDiscussionStep();
      else if (entry.discussionId !== openDiscussionId(app))
        void app.do.discussions.openDiscussion(entry, app.do.navigation.beginNavigationIntent(), entry);
    }
    window.addEventListener("popstate", onMove);
    return () => window.removeEventListener("popstate", onMove);
  },
};

/** The comments themselves are taken as the messages of any chat are. This is what they change around them. */
const followDiscussion: RealtimeEventHandler = (app, event) => {
  const { conversation_id: id, parent_conversation_id: parentId, is_thread: isThread } = event.discussion ?? {};
  if (!id || !parentId) return;
  const scopes = discussionEventScopes(event.type, event.payload?.reader_user_id, currentUserId(app));
  const isOpen = (conversationId: string) => app.slice(openConversation).get().activeConversationId === conversationId;

  if (event.type === "discussion.unavailable") {
    if (isOpen(id)) void app.do.discussions.leaveLostDiscussion();
    else app.do.opening.removeConversationLocally(id);
  } else if (isThread && (scopes.list || !findConversation(app, id))) {
    runCoalesced(app, "list", () => app.do.listLoading.refreshConversationListAnew({ fresh: true }));
  }
  if (scopes.list && isOpen(id)) refreshSourceSoon(app);
  if (scopes.parentHistory && isOpen(parentId)) {
    const refresh = () => isOpen(parentId) && app.do.history.refreshConversationMessages({ fresh: true });
    runCoalesced(app, `history:${parentId}`, refresh);
    runCoalesced(app, `post:${id}`, () => rereadOlderPost(app, event.discussion?.parent_message_id));
  }
  if (scopes.mentions && canChangeMentions(app, event, parentId)) {
    runCoalesced(app, `mentions:${parentId}`, () => refreshCommentMentionCounters(app, parentId));
  }
};

/** Every reader of a channel hears of every comment: whom it does not concern must not ask the server about it. */
function canChangeMentions(app: AppRuntime, { type, payload }: RealtimeEvent, parentId: string): boolean {
  const mentions = payload?.mentions as Message["mentions"];
  if (mentions?.some(({ user_id }) => user_id === currentUserId(app))) return true;
  const hasUnread = Boolean(findConversation(app, parentId)?.unread_comment_mentions_count);
  return hasUnread && type !== "discussion.message.created";
}

const followParent: RealtimeEventHandler = (app, event) => {
  if (event.conversation_id && event.conversation_id === shownEntry(app)?.parentChannelId) refreshSourceSoon(app);
};

export const liveDiscussions: Pick<Feature, "effects" | "events" | "hears" | "catchUp"> = {
  effects: [followOpenChat, followBrowserHistory],
  events: {
    ...Object.fromEntries(DISCUSSION_EVENTS.map((type) => [type, followDiscussion])),
    "conversation.updated": followParent,
    "conversation.removed": followParent,
    "message.updated": followParent,
    "channel.history.updated"(app, event) {
      const { discussion_id } = payloadOf<{ discussion_id?: string }>(event);
      if (discussion_id === openDiscussionId(app)) refreshSourceSoon(app);
    },
  },
  hears: {
    conversationRemoved(app, { conversationId }) {
      const id = openDiscussionId(app);
      if (findConversation(app, id)?.discussion?.parent_conversation_id !== conversationId) return;
      app.do.navigation.beginNavigationIntent();
      app.do.opening.loseConversation(id);
      app.do.navigation.showPhonePane("list");
    },
  },
  catchUp: async (app, keys) => keys.has("all") && app.do.discussions.refreshDiscussionSource(),
};

function shownEntry(app: AppRuntime) {
  return app.slice(openDiscussionState).get().shownDiscussion?.entry;
}

/** A refresh of the history brings one page, and the post may stand outside it. */
async function rereadOlderPost(app: AppRuntime, postId = ""): Promise<void> {
  const login = currentLogin(app);
  const { openWindow, hasNewerHistory } = app.slice(openConversation).get();
  const outside = hasNewerHistory ? openWindow.messages : openWindow.messages.slice(0, -HISTORY_PAGE_SIZE / 2);
  if (!login || !app.account || !outside.some(({ id }) => id === postId)) return;
  await recheckLoadedPages(app, login, new Set([postId]), app.account.signal).catch((error: unknown) =>
    console.warn("[discussions] the post's count was not read again", String(error)),
  );
}

function refreshSourceSoon(app: AppRuntime): void {
  runCoalesced(app, "source", () => app.do.discussions.refreshDiscussionSource());
}

const OF_THE_RECORD = /^discussion\.conversation\.(created|updated)$/;
const OF_THE_COMMENTS = /^discussion\.(message\.(created|updated)|messages\.hidden|conversation\.cleared|unavailable)$/;

/** What may have changed outside the discussion: the thread's row in the chat list, the post's comments, mentions. */
function discussionEventScopes(type: string, readerId: unknown, userId: string) {
  const list = OF_THE_RECORD.test(type);
  const parentHistory = list || OF_THE_COMMENTS.test(type);
  const isOwnRead = type === "discussion.conversation.read_updated" && readerId === userId;
  return { list, parentHistory, mentions: parentHistory || isOwnRead };
}
