import { importedPreviewGuard } from "../../core/importedPreviews/ImportedMediaPreviewGuard.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import { isOwnMessage, isVisibleMessage, type Attachment, type Message } from "../../records/message.ts";
import type { RealtimeEvent } from "../../records/realtimeEvent.ts";
import type { RealtimeEventHandler } from "../../shell/contributions.ts";
import { dropFinishedStreams, stopTyping } from "./activityEvents.ts";
import { openConversation } from "../history/openConversation.ts";
import { findConversation } from "../list/conversationList.ts";
import { currentUserId } from "../login.ts";
import { changeReactionNotices } from "../reading/unseenReactions.ts";
import { conversationIdOf, payloadOf } from "./payloads.ts";

interface AttachmentUpdate extends Pick<Attachment, "preview" | "playback_url" | "playback_mime_type"> {
  message_id: string;
  attachment_id: string;
  status?: string;
}

export const messageEvents: Record<string, RealtimeEventHandler> = {
  "message.created"(app, event) {
    const message = acceptMessage(event);
    const conversationId = message.conversation_id;
    dropFinishedStreams(app, conversationId, message.id);
    stopTyping(app, conversationId, message.sender_id);
    if (isOwnMessage(message, currentUserId(app))) {
      app.do.messages.applySentMessage(message);
    } else {
      app.do.messages.upsertMessage(message);
      app.do.conversations.applyIncomingMessageToList(message);
    }
    const chat = findConversation(app, conversationId);
    if (!chat) void app.do.listLoading.refreshConversationListAnew();
    app.do.contacts.ensureMessageSenderContact(message, chat);
    app.do.notifications.notifyIncomingMessage(event, message);
  },

  "message.updated"(app, event) {
    const sent = acceptMessage(event);
    // An empty list is left out on the wire, and a merge would then keep the last reaction for ever.
    const reactions = (isVisibleMessage(sent) && sent.reactions) || [];
    const message = { ...sent, reactions };
    app.do.messages.upsertMessage(message, true);
    app.do.conversations.refreshLastMessagePreview(message);
    changeReactionNotices(app, "unseenReactions", message.conversation_id, (held) =>
      held.filter(({ message_id, emoji }) => message_id !== message.id || reactions.some((r) => r.emoji === emoji)),
    );
  },

  "messages.hidden"(app, event) {
    const { message_ids, conversation } = payloadOf<{ message_ids?: string[]; conversation?: ConversationSummary }>(
      event,
    );
    app.do.messages.hideMessagesLocally(conversationIdOf(event), message_ids ?? [], conversation);
  },

  "attachment.preview.updated"(app, event) {
    const { message_id, attachment_id, preview } = attachmentUpdateOf(event);
    app.do.messages.patchMessageAttachment(conversationIdOf(event), message_id, attachment_id, { preview });
  },

  "attachment.playback.updated"(app, event) {
    const { message_id, attachment_id, status, playback_url, playback_mime_type } = attachmentUpdateOf(event);
    const patch = { playback_status: status, playback_url, playback_mime_type };
    app.do.messages.patchMessageAttachment(conversationIdOf(event), message_id, attachment_id, patch);
  },

  "channel.views.updated"(app, event) {
    const { view_counts: counts = {} } = payloadOf<{ view_counts?: Partial<Record<string, number>> }>(event);
    app.do.messages.transformMessages(conversationIdOf(event), (message) => {
      const view_count = counts[message.id] ?? 0;
      return view_count > (message.view_count ?? 0) ? { ...message, view_count } : message;
    });
  },

  "channel.history.updated"(app, event) {
    const conversationId = conversationIdOf(event);
    const { message_ids = [], discussion_id } = payloadOf<{ message_ids?: string[]; discussion_id?: string }>(event);
    for (const id of message_ids) app.do.messages.removeMessageLocally(id, conversationId);
    void app.do.listLoading.refreshConversationListAnew({ fresh: true });
    const openId = app.slice(openConversation).get().activeConversationId;
    if (openId === conversationId || openId === discussion_id)
      void app.do.history.refreshConversationMessages({ fresh: true });
  },
};

function acceptMessage(event: RealtimeEvent): Message {
  const message = payloadOf<Message>(event, "id", "conversation_id", "created_at");
  importedPreviewGuard.observe(message);
  return message;
}

function attachmentUpdateOf(event: RealtimeEvent): AttachmentUpdate {
  return payloadOf<AttachmentUpdate>(event, "message_id", "attachment_id");
}
