import { authorName } from "../../conversations/display/conversationTexts.ts";
import { viewerOf } from "../../conversations/display/viewer.ts";
import { openConversation } from "../../conversations/history/openConversation.ts";
import { findConversation, muteStateByConversation } from "../../conversations/list/conversationList.ts";
import { isDesktop } from "../../core/desktop/bridge.ts";
import { commentDeepLink, conversationDeepLink } from "../../core/links/appLinks.ts";
import { messagePlainText } from "../../core/messageText/messagePreviewRules.ts";
import type { ConversationDiscussion } from "../../records/conversation.ts";
import { isOwnMessage, isSignedByChannel, type Message } from "../../records/message.ts";
import { defineResource, type AppRuntime, type Feature } from "../../runtime/runtime.ts";
import { isSignedIn } from "../../session/sessionState.ts";
import { layout } from "../../frame/layout/layoutState.ts";
import { onDemand } from "../../frame/onDemand.ts";
import { RecentIds } from "../realtime/RecentIds.ts";
import { isFreshEvent, mentionsUser, notificationBody, notificationTitle } from "./messageNotice.ts";
import { NotificationTone } from "./notificationTone.ts";
import { sayMessage } from "./sayMessage.ts";
import { askForNotificationPermission, showSystemNotification } from "./systemNotification.ts";
import { isRinging, trayState, unreadSigns } from "./unreadSigns.ts";

const notifiedMessageIds = defineResource("notifiedMessageIds", "account", () => new RecentIds());
const tone = defineResource("notificationTone", "device", () => new NotificationTone());

export const notificationsFeature: Feature = {
  hears: {
    messageArrived(app, { event, message }) {
      if (isFreshEvent(event, Date.now())) notifyIncomingMessage(app, message, event.discussion);
    },
  },
  effects: [
    unreadSigns,
    trayState,
    {
      id: "firstGesture",
      inputs: (app) => [isSignedIn(app)],
      run: (app) => (isSignedIn(app) ? awaitGesture(app) : undefined),
    },
  ],
};

export const callAlertsFeature = onDemand("callAlerts", {
  wakesOn: ["invited", "updated", "cancelled"].map((news) => `conference.planned.${news}`),
  when: (app) => isRinging(app),
  load: async () => (await import("./callAlerts.ts")).callAlerts,
});

function notifyIncomingMessage(
  app: AppRuntime,
  message: Message,
  discussion: ConversationDiscussion | undefined,
): void {
  const userId = app.account?.userId ?? "";
  const notified = app.resource(notifiedMessageIds);
  if (isOwnMessage(message, userId) || notified.has(message.id)) return;
  notified.remember(message.id);

  const conversationId = message.conversation_id;
  const { isBackground } = app.slice(layout).get();
  const isOpen = !isBackground && app.slice(openConversation).get().activeConversationId === conversationId;
  if (discussion && !isOpen)
    return mentionsUser(message, userId) ? notifyOfComment(app, message, discussion) : undefined;
  const chat = findConversation(app, conversationId);
  const muted = chat?.muted ?? app.resource(muteStateByConversation).get(conversationId);
  if (muted && !isOpen && !mentionsUser(message, userId)) return;

  const sender_label = isSignedByChannel(message) ? "" : authorName(message, chat, viewerOf(app));
  const title = (chat?.type === "dm" && sender_label) || notificationTitle(chat);
  const text = messagePlainText(message);
  const body = notificationBody(chat, { ...message, sender_label }, text);
  if (isOpen) return sayMessage(app, `${sender_label || title}: ${text}`);

  // The host's notifications have the system's sound; a browser's are silent and only for a page that is out of sight.
  if (!isDesktop()) {
    app.resource(tone).play();
    if (!isBackground) return sayMessage(app, `${title}: ${body}`);
  }
  showSystemNotification(app, {
    title,
    body,
    tag: `message:${message.id}`,
    url: conversationDeepLink(conversationId),
    action: { conversationId },
    onClick: () => app.do.opening.selectConversation(conversationId),
    onUndelivered: () => app.resource(tone).play(),
  });
}

/** Of all that is said in discussions only a mention interrupts, and without a sound. */
function notifyOfComment(app: AppRuntime, comment: Message, discussion: ConversationDiscussion): void {
  const { parent_conversation_id: conversationId = "", parent_message_id: messageId = "" } = discussion;
  showSystemNotification(app, {
    title: "Упоминание в комментариях",
    body: messagePlainText(comment),
    tag: `comment:${comment.id}`,
    url: commentDeepLink({ conversationId, messageId, discussionId: comment.conversation_id, commentId: comment.id }),
    action: { conversationId },
    silent: true,
    onClick: () => app.do.opening.openComments(conversationId, messageId, comment.id),
  });
}

function awaitGesture(app: AppRuntime): () => void {
  const listening = new AbortController();
  const onGesture = () => {
    listening.abort();
    app.resource(tone).unlock();
    askForNotificationPermission();
  };
  for (const gesture of ["pointerdown", "keydown"])
    window.addEventListener(gesture, onGesture, { signal: listening.signal });
  return () => listening.abort();
}
