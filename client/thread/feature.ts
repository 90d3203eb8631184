import { openConversation } from "../conversations/history/openConversation.ts";
import { threadCache } from "../conversations/history/threadCache.ts";
import { conversationList } from "../conversations/list/conversationList.ts";
import type { AppRuntime, Effect, Feature } from "../runtime/runtime.ts";
import { forgetRecentEmojis } from "../content/emoji/emojiPicks.ts";
import { messageMarkdownCache } from "../content/markdown/messageMarkdown.ts";
import { tailWindowSize } from "./timeline/tailWindowRules.ts";
import { renderMessageText } from "./timeline/Timeline.ts";

const LIKELY_NEXT_CHATS = 8;

/** By then a start has all that it needs, and the network is free for what can wait. */
const START_MS = 10_000;

const fetchOfflineCode: Effect = {
  id: "fetchOfflineCode",
  inputs: (app) => [app.slice(conversationList).get().listLoaded],
  run(app) {
    if (!app.slice(conversationList).get().listLoaded) return;
    const load = () => import("./composerArea/offlineCode.ts").then((code) => code.loadOfflineCode()).catch(() => {});
    const timer = setTimeout(load, START_MS);
    return () => clearTimeout(timer);
  },
};

/** The chats at the top of the list are the likeliest to be opened next: their last screenful is parsed when idle. */
const parseLikelyNextChats: Effect = {
  id: "parseLikelyNextChats",
  inputs: (app) => [
    app.slice(conversationList).get().listLoaded,
    app.slice(openConversation).get().activeConversationId,
  ],
  run(app) {
    if (!app.slice(conversationList).get().listLoaded || !globalThis.requestIdleCallback) return;
    const steps = parsingSteps(app);
    const work = (deadline: IdleDeadline) => {
      while (deadline.timeRemaining() > 0) if (steps.next().done) return;
      request = requestIdleCallback(work);
    };
    let request = requestIdleCallback(work);
    return () => cancelIdleCallback(request);
  },
};

/** A notification or a link can open another chat behind the viewer. */
const closeViewerWithChat: Effect = {
  id: "closeViewerWithChat",
  inputs: (app) => [app.slice(openConversation).get().activeConversationId],
  run: (app) => app.do.viewer.closeViewer(),
};

export const threadFeature: Feature = {
  effects: [closeViewerWithChat, fetchOfflineCode, parseLikelyNextChats],
  forgetUser: forgetRecentEmojis,
};

function* parsingSteps(app: AppRuntime) {
  const markdown = app.resource(messageMarkdownCache);
  for (const { id } of app.slice(conversationList).get().conversations.slice(0, LIKELY_NEXT_CHATS)) {
    const messages = app.resource(threadCache).get(id)?.messages ?? [];
    for (const message of messages.slice(-tailWindowSize(innerHeight)))
      yield renderMessageText(markdown, message, messages);
  }
}
