import { VIRTUALIZED_HISTORY_ENABLED } from "../core/config/buildSettings.ts";
import { onDemand } from "../frame/onDemand.ts";
import { linkTarget } from "../frame/navigation/navigationState.ts";
import { later } from "../runtime/later.ts";
import type { AppRuntime, Feature } from "../runtime/runtime.ts";
import { activityEvents, dropRunningStreams, typingExpiryEffect } from "./events/activityEvents.ts";
import { conversationEvents } from "./events/conversationEvents.ts";
import { messageEvents } from "./events/messageEvents.ts";
import {
  bindPreviewGuardEffect,
  saveOnLeavingEffect,
  sessionRefreshEffect,
  tendThreadCacheEffect,
} from "./history/historyEffects.ts";
import { createHistoryHandlers } from "./history/historyHandlers.ts";
import { openConversation } from "./history/openConversation.ts";
import { createPagingHandlers } from "./history/pagingHandlers.ts";
import { clearThreadCache } from "./history/threadCache.ts";
import { conversationList } from "./list/conversationList.ts";
import {
  askForListAhead,
  foregroundCatchUpEffect,
  offlineListEffect,
  socketGapEffect,
  startLoadsEffect,
} from "./list/listEffects.ts";
import { createListHandlers } from "./list/listHandlers.ts";
import { createListLoadingHandlers } from "./list/listLoading.ts";
import { clearOfflineCache } from "../core/storage/offlineCache.ts";
import { createMentionHandlers, memberChangesEffect, mentionCandidatesEffect } from "./mentions/mentionHandlers.ts";
import { createThreadModeHandlers } from "./messages/threadModeHandlers.ts";
import { createMessageHandlers } from "./messages/messageHandlers.ts";
import { createOpeningHandlers } from "./opening/openingHandlers.ts";
import { createPrefetchHandlers } from "./opening/prefetchHandlers.ts";
import { browserRefreshEffect, disconnectedPollEffect } from "./polling.ts";
import { repeatReadingsEffect } from "./reading/readAcknowledgements.ts";
import { readAlongEffect } from "./reading/readingAlong.ts";
import { createReadingHandlers } from "./reading/readingHandlers.ts";
import { storedHistoryEffects } from "./storedHistory/storedHistoryEffects.ts";
import { withStoredHistory } from "./storedHistory/storedHistory.ts";

const linkTargets = onDemand("conversations.linkTargets", {
  when: (app) => app.slice(linkTarget).get().linkConversationId !== "",
  load: async () => ({ effects: [(await import("./opening/linkTargetEffect.ts")).linkTargetEffect] }),
});

export const conversationsFeature: Feature = {
  handlers: {
    conversations: createListHandlers,
    listLoading: createListLoadingHandlers,
    opening: createOpeningHandlers,
    prefetch: createPrefetchHandlers,
    history: createHistoryHandlers,
    paging: createPagingHandlers,
    messages: createMessageHandlers,
    messageActions: later(async () => (await import("./messages/messageActions.ts")).createMessageActions),
    threadModes: createThreadModeHandlers,
    reading: createReadingHandlers,
    mentions: createMentionHandlers,
  },
  effects: [
    bindPreviewGuardEffect,
    offlineListEffect,
    startLoadsEffect,
    // After the start loads, or it would load the list a second time.
    foregroundCatchUpEffect,
    socketGapEffect,
    sessionRefreshEffect,
    ...(linkTargets.effects ?? []),
    tendThreadCacheEffect,
    saveOnLeavingEffect,
    disconnectedPollEffect,
    browserRefreshEffect,
    readAlongEffect,
    repeatReadingsEffect,
    mentionCandidatesEffect,
    // After it: a group that has just been opened has not changed.
    memberChangesEffect,
    typingExpiryEffect,
    ...(VIRTUALIZED_HISTORY_ENABLED ? storedHistoryEffects : []),
  ],
  events: { ...conversationEvents, ...messageEvents, ...activityEvents },

  hears: {
    sessionRestored: askForListAhead,
    userBlocked(app, { userId }) {
      for (const chat of app.slice(conversationList).get().conversations) {
        if (chat.type === "dm" && chat.peer_user_id === userId) app.do.opening.removeConversationLocally(chat.id);
      }
    },
  },

  catchUp(app, keys) {
    if (keys.has("all")) {
      dropRunningStreams(app);
      return app.do.history.refreshAfterOutage();
    }
    const openId = app.slice(openConversation).get().activeConversationId;
    return Promise.all([
      keys.has("list") && app.do.listLoading.refreshConversationListAnew(),
      keys.has(`history:${openId}`) && app.do.history.refreshConversationMessages(),
    ]);
  },

  forgetUser: clearLocalMessageCaches,
};

function clearLocalMessageCaches(app: AppRuntime, userId: string): unknown {
  clearThreadCache(userId);
  clearOfflineCache(userId);
  return VIRTUALIZED_HISTORY_ENABLED && withStoredHistory(app, (history) => history.clear(userId));
}
