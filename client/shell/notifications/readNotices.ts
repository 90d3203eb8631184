import { responsibilityOf } from "../../chats/list/responsibilityRules.ts";
import { conversationList, findConversation } from "../../conversations/list/conversationList.ts";
import type { RealtimeEventHandler } from "../../frame/contributions.ts";
import { payloadOf } from "../../frame/realtime/payloads.ts";
import type { ConversationReadState } from "../../records/conversation.ts";
import type { Effect } from "../../runtime/runtime.ts";
import { currentUserId } from "../../session/login.ts";
import { closeNotificationsOf } from "./systemNotification.ts";

/** A chat that was read, here or on the phone, leaves nothing behind among the system's notifications. */
export const withdrawReadNotices: Effect = {
  id: "withdrawReadNotices",
  inputs: (app) => [app.slice(conversationList).get()],
  run(app) {
    closeNotificationsOf(app, (conversationId) => {
      const chat = findConversation(app, conversationId);
      // A chat that is new to the list has not been read either.
      if (!chat) return false;
      // Once a colleague answers a client, it is news only to those who are mentioned.
      const isTaken = responsibilityOf(chat, currentUserId(app)) === "others" && !chat.unread_mentions_count;
      return !chat.unread_count || isTaken;
    });
  },
};

/** The comments of a post are in no list. */
export const withdrawReadComments: RealtimeEventHandler = (app, event) => {
  const { conversation_id, reader_user_id, unread_count } = payloadOf<ConversationReadState>(event, "conversation_id");
  if (reader_user_id === currentUserId(app) && !unread_count)
    closeNotificationsOf(app, (conversationId) => conversationId === conversation_id);
};
