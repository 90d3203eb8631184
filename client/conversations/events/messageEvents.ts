import { importedPreviewGuard } from "../../core/importedPreviews/ImportedMediaPreviewGuard.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import { isOwnMessage, type Attachment, type Message } from "../../records/message.ts";
import type { RealtimeEvent } from "../../records/realtimeEvent.ts";
import { soundMessage } from "../../records/soundRecords.ts";
import { announce } from "../../runtime/announce.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import type { RealtimeEventHandler } from "../../frame/contributions.ts";
import { openConversation } from "../history/openConversation.ts";
import { threadCache } from "../history/threadCache.ts";
import { conversationList, findConversation } from "../list/conversationList.ts";
import { readAlong } from "../reading/readingAlong.ts";
import { currentUserId } from "../../session/login.ts";
import { dropStreamOf, stopTyping } from "./activityEvents.ts";
import { conversationIdOf, payloadOf } from "../../frame/realtime/payloads.ts";

declare module "../../runtime/runtime.ts" {
  interface Announcements {
    messageArrived: { event: RealtimeEvent; message: Message };
  }
}

interface AttachmentUpdate extends Pick<Attachment, "preview" | "playback_url" | "playback_mime_type"> {
  message_id: string;
  attachment_id: string;
  status?: string;
}

export const messageEvents: Record<string, RealtimeEventHandler> = {
  "message.created"(app, event) {
    const message = acceptMessage(event);
    const conversationId = message.conversation_id;
    dropStreamOf(app, conversationId, message.id);
    stopTyping(app, conversationId, message.sender_id);
    detachOutdatedWindow(app, conversationId);
    if (isOwnMessage(message, currentUserId(app))) {
      app.do.messages.applySentMessage(message);
    } else {
      app.do.messages.upsertMessage(message);
      readAlong(app, () => app.do.conversations.applyIncomingMessageToList(message));
    }
    const chat = findConversation(app, conversationId);
    if (!chat && !event.discussion) void app.do.listLoading.refreshConversationListAnew();
    app.do.contacts.ensureMessageSenderContact(message, chat);
    announce(app, "messageArrived", { event, message });
  },

  "message.updated"(app, event) {
    app.do.messages.applyChangedMessage(acceptMessage(event));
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
    const { view_counts: counts } = payloadOf<{ view_counts?: Partial<Record<string, number>> }>(event);
    app.do.messages.raiseViewCounts(conversationIdOf(event), counts);
  },

  "channel.history.updated"(app, event) {
    const conversationId = conversationIdOf(event);
    const { message_ids, discussion_id } = payloadOf<{ message_ids?: string[]; discussion_id?: string }>(event);
    for (const id of message_ids ?? []) app.do.messages.removeMessageLocally(id, conversationId);
    void app.do.listLoading.refreshConversationListAnew({ fresh: true });
    const openId = app.slice(openConversation).get().activeConversationId;
    if (openId === conversationId || openId === discussion_id)
      void app.do.history.refreshConversationMessages({ fresh: true });
  },
};

/** A cached window that missed messages while the app was closed would hide that gap behind the next one. */
function detachOutdatedWindow(app: AppRuntime, conversationId: string) {
  if (app.slice(openConversation).get().activeConversationId === conversationId) return;
  const chat = app.slice(conversationList).get().listLoaded ? findConversation(app, conversationId) : undefined;
  app.resource(threadCache).detachUnlessCurrent(conversationId, chat);
}

function acceptMessage(event: RealtimeEvent): Message {
  const message = soundMessage(payloadOf<Message>(event, "id", "conversation_id", "created_at"));
  importedPreviewGuard.observe(message);
  return message;
}

function attachmentUpdateOf(event: RealtimeEvent): AttachmentUpdate {
  return payloadOf<AttachmentUpdate>(event, "message_id", "attachment_id");
}
