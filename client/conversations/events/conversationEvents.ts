import { VIRTUALIZED_HISTORY_ENABLED } from "../../core/config/buildSettings.ts";
import { applyReadReceipt } from "../../core/messageText/readReceiptsRules.ts";
import type {
  ConversationReactionState,
  ConversationReadState,
  ConversationSummary,
} from "../../records/conversation.ts";
import { soundConversation } from "../../records/soundRecords.ts";
import type { RealtimeEventHandler } from "../../frame/contributions.ts";
import { openConversation } from "../history/openConversation.ts";
import { findConversation } from "../list/conversationList.ts";
import { recentMembers } from "../mentions/mentionState.ts";
import { openGroupChanges } from "./conversationActivity.ts";
import { readAlong } from "../reading/readingAlong.ts";
import { currentUserId } from "../../session/login.ts";
import { withStoredHistory } from "../storedHistory/storedHistory.ts";
import { conversationIdOf, payloadOf } from "../../frame/realtime/payloads.ts";

const takeSnapshot: RealtimeEventHandler = (app, event) => {
  const chat = soundConversation(payloadOf<ConversationSummary>(event, "id", "type"));
  const held = findConversation(app, chat.id);
  // The address book's copy of the peer's name would hide the new one.
  if (held?.type === "dm" && chat.title && chat.title !== held.title) app.do.contacts.reloadContactsOnce();
  readAlong(app, () => app.do.conversations.upsertConversation(chat));
  app.do.contacts.ensureDmPeerContact(chat);
  if (!event.group_details_changed) return;
  app.resource(recentMembers).delete(chat.id);
  if (chat.id === app.slice(openConversation).get().activeConversationId) {
    app.slice(openGroupChanges).set((held) => ({ groupDetailsRevision: held.groupDetailsRevision + 1 }));
  }
};

export const conversationEvents: Record<string, RealtimeEventHandler> = {
  "conversation.created": takeSnapshot,
  "conversation.updated": takeSnapshot,

  "conversation.read_updated"(app, event) {
    const state = payloadOf<ConversationReadState>(event, "conversation_id", "reader_user_id");
    const { conversation_id, reader_user_id, read_at } = state;
    const userId = currentUserId(app);
    if (reader_user_id === userId) return app.do.reading.applyReadUpdate(state);
    if (!read_at) return;
    const isGroup = findConversation(app, conversation_id)?.type !== "dm";
    const receipt = { conversation_id, reader_user_id, read_at };
    if (VIRTUALIZED_HISTORY_ENABLED)
      void withStoredHistory(app, (history, account) => history.recordReadState(account, receipt, isGroup));
    app.do.messages.transformMessages(conversation_id, (message) =>
      applyReadReceipt(message, userId, receipt, isGroup),
    );
  },

  "conversation.reaction_state.updated"(app, event) {
    app.do.reading.applyReactionState(payloadOf<ConversationReactionState>(event, "conversation_id"));
  },

  "conversation.cleared"(app, event) {
    app.do.messages.clearConversationLocally(conversationIdOf(event));
  },

  "conversation.visibility_updated"(app, event) {
    app.do.opening.loseConversation(conversationIdOf(event));
    void app.do.listLoading.refreshConversationListAnew();
  },
};
