import { responsibilityOf } from "../../chats/list/responsibilityRules.ts";
import { authorName } from "../../conversations/display/conversationTexts.ts";
import { userFactsOf } from "../../conversations/display/userFacts.ts";
import { openConversation } from "../../conversations/history/openConversation.ts";
import { isThreadInSight } from "../../conversations/history/threadViewport.ts";
import { findConversation, muteStateByConversation } from "../../conversations/list/conversationList.ts";
import { isDesktop } from "../../core/desktop/bridge.ts";
import { commentDeepLink, conversationDeepLink } from "../../core/links/appLinks.ts";
import { messagePlainText } from "../../core/messageText/messagePreviewRules.ts";
import { speak } from "../../look/status/speak.ts";
import type { ConversationDiscussion } from "../../records/conversation.ts";
import { isOwnMessage, isSignedByChannel, type Message } from "../../records/message.ts";
import type { RealtimeEvent } from "../../records/realtimeEvent.ts";
import { defineResource, type AppRuntime } from "../../runtime/runtime.ts";
import { RecentIds } from "../realtime/RecentIds.ts";
import { isFreshEvent, mentionsUser, notificationBody, notificationTitle } from "./messageNotice.ts";
import { notificationTone } from "./notificationTone.ts";
import { isNoticeWanted, showSystemNotification } from "./systemNotification.ts";

const notifiedMessageIds = defineResource("notifiedMessageIds", "account", () => new RecentIds());

const LONGEST_SPEECH = 300;
const FLOOD_MS = 1000;

const messageToSay = defineResource("messageToSay", "account", () => ({ text: "" }));

/** `event` has brought the message, and the user is told of what is news. */
export function notifyIncomingMessage(app: AppRuntime, message: Message, event: RealtimeEvent): void {
  const userId = app.account?.userId ?? "";
  const notified = app.resource(notifiedMessageIds);
  if (!isFreshEvent(event) || isOwnMessage(message, userId) || notified.has(message.id)) return;
  notified.remember(message.id);

  const conversationId = message.conversation_id;
  const isOpen = app.slice(openConversation).get().activeConversationId === conversationId && isThreadInSight(app);
  const { discussion } = event;
  if (discussion && !isOpen)
    return mentionsUser(message, userId) ? notifyOfComment(app, message, discussion) : undefined;
  const chat = findConversation(app, conversationId);
  const muted = chat?.muted ?? app.resource(muteStateByConversation).get(conversationId);
  const isQuiet = muted || (chat && responsibilityOf(chat, userId) === "others");
  if (isQuiet && !isOpen && !mentionsUser(message, userId)) return;

  const sender_label = isSignedByChannel(message) ? "" : authorName(message, chat, userFactsOf(app));
  const title = (chat?.type === "dm" && sender_label) || notificationTitle(chat);
  const text = messagePlainText(message);
  const body = notificationBody(chat, { ...message, sender_label }, text);
  if (isOpen) return sayMessage(app, `${sender_label || title}: ${text}`);

  // The host's notifications have the system's sound.
  if (!isDesktop()) app.resource(notificationTone).play();
  if (!isNoticeWanted(app)) return sayMessage(app, `${title}: ${body}`);
  showSystemNotification(app, {
    title,
    body,
    tag: `message:${message.id}`,
    url: conversationDeepLink(conversationId),
    action: { conversationId },
    unreadIn: conversationId,
    onClick: () => app.do.opening.selectConversation(conversationId),
    onUndelivered: () => app.resource(notificationTone).play(),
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
    unreadIn: comment.conversation_id,
    silent: true,
    onClick: () => app.do.opening.openComments(conversationId, messageId, comment.id),
  });
}

/** For screen readers. Of messages that come in a flood they hear the last. */
function sayMessage(app: AppRuntime, text: string): void {
  const waiting = app.resource(messageToSay);
  const isFollowed = waiting.text !== "";
  waiting.text = text.slice(0, LONGEST_SPEECH);
  if (isFollowed) return;
  const signal = app.account?.signal;
  setTimeout(() => {
    if (!signal?.aborted) speak(waiting.text);
    waiting.text = "";
  }, FLOOD_MS);
}
