import { apiEditMessage, apiSendMessage } from "../../core/endpoints/messages.ts";
import { newClientRequestId } from "../../core/requests/clientRequestId.ts";
import { isUnsentMessage, type Message } from "../../records/message.ts";
import type { AuthSession } from "../../records/session.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentSession } from "../../session/sessionState.ts";
import { canEditMessage } from "../drafts/canEditMessage.ts";
import { draftOfMessage, draftsEqual, snapshotOfMessage } from "../drafts/composerDraft.ts";
import { composerContent, composerState } from "../drafts/composerState.ts";
import { findFailedCopy, findOpenMessage, type TakenDraft, writableConversationId } from "../drafts/draftBinding.ts";
import { openConversation } from "../history/openConversation.ts";
import { findConversation } from "../list/conversationList.ts";
import { mergeMessageSnapshot } from "../messages/messageMerge.ts";
import { buildOptimisticMessage, fileTooLargeMessage } from "../messages/optimisticMessages.ts";
import { insertReplyLinks } from "./replyLinks.ts";
import { typingSignal } from "./typingSignal.ts";

/** Each resolves to whether the server has taken it. Failures are shown here, and the text is given back here. */
export interface SendingHandlers {
  /** Sends what the composer holds; the composer is empty and the message on screen when the call returns. */
  sendComposerMessage(): Promise<boolean>;
  resendFailedMessage(messageId: string): Promise<boolean>;
  /** Saves the composer's text as that of the message being edited. */
  editMessage(): Promise<boolean>;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    sending: SendingHandlers;
  }
}

export function createSendingHandlers(app: AppRuntime): SendingHandlers {
  const composer = app.slice(composerState);

  function clearStatus() {
    app.do.status.setErrorText("");
    app.do.status.setNotice("");
  }

  function takeDraft(conversationId: string): TakenDraft {
    app.resource(typingSignal).stop(conversationId);
    return app.do.drafts.takeComposerDraft();
  }

  /** The server's copy may have come with a page of history while the answer was lost. */
  function hasArrived(clientRequestId: string): boolean {
    const { messages } = app.slice(openConversation).get().openWindow;
    return messages.some((message) => message.client_request_id === clientRequestId && !isUnsentMessage(message));
  }

  /** The server knows a repeated request by its id, so sending a failed copy again never makes a second message. */
  async function deliver(session: AuthSession, message: Message, taken: TakenDraft | null, failureText: string) {
    const { account } = app;
    const clientRequestId = message.client_request_id || newClientRequestId();
    const created_at = new Date().toISOString();
    const copy: Message = { ...message, client_request_id: clientRequestId, created_at, delivery_status: "pending" };
    clearStatus();
    const pending = app.do.messages.showOptimisticMessage(copy);
    try {
      const sent = await apiSendMessage(session.accessToken, copy.conversation_id, {
        ...snapshotOfMessage(copy),
        replyToMessageId: copy.reply_to_message_id ?? undefined,
        clientRequestId,
      });
      // After the message's event, others may have brought a reaction or an edit that the answer would undo.
      if (app.account !== account || pending?.confirmed) return true;
      app.do.messages.applySentMessage(mergeMessageSnapshot({ ...copy, delivery_status: "sent" }, sent));
      return true;
    } catch (error) {
      if (app.account !== account) return false;
      if (pending?.confirmed || hasArrived(clientRequestId)) return true;
      app.do.messages.patchMessage(copy.id, copy.conversation_id, { delivery_status: "failed" });
      taken?.restore(draftOfMessage(copy), clientRequestId);
      const tooLarge = fileTooLargeMessage(error);
      if (tooLarge) app.do.status.setNotice(tooLarge);
      else app.do.status.showError(error, failureText);
      return false;
    } finally {
      app.do.messages.dropPendingSend(clientRequestId);
    }
  }

  return {
    async sendComposerMessage() {
      const session = currentSession(app);
      const conversationId = writableConversationId(app);
      const draft = app.do.drafts.composerDraftSnapshot();
      if (!session || !conversationId || draft?.mode !== "compose" || draft.body.trim() === "") return false;

      // Enter on a text that came back after a failure means "once more", not a second message beside the failed one.
      const message =
        findFailedCopy(app, conversationId, draft) ??
        buildOptimisticMessage(session.user, conversationId, {
          clientRequestId: newClientRequestId(),
          body: insertReplyLinks(draft.body, app.resource(composerContent).quoteSources),
          mentions: draft.mentions,
          replyTarget: composer.get().composerReplyTarget,
        });
      return deliver(session, message, takeDraft(conversationId), "Не удалось отправить сообщение");
    },

    async resendFailedMessage(messageId) {
      const session = currentSession(app);
      const conversationId = app.slice(openConversation).get().activeConversationId;
      const message = findOpenMessage(app, conversationId, messageId);
      if (!session || message?.delivery_status !== "failed") return false;

      const draft = app.do.drafts.composerDraftSnapshot();
      const taken = draft && draftsEqual(draft, draftOfMessage(message)) ? takeDraft(conversationId) : null;
      return deliver(session, message, taken, "Не удалось повторно отправить сообщение");
    },

    async editMessage() {
      const { account } = app;
      const session = currentSession(app);
      const conversationId = writableConversationId(app);
      if (!session || !conversationId) return false;

      const message = findOpenMessage(app, conversationId, composer.get().composerEditingMessageId);
      if (!message || !canEditMessage(message, findConversation(app, conversationId), session.user.id)) {
        app.do.status.setErrorText("Редактируемое сообщение относится к другому чату или больше недоступно.");
        return false;
      }
      const draft = app.do.drafts.composerDraftSnapshot();
      const keepAttachmentIds = (message.attachments ?? []).map(({ id }) => id);
      if (!draft && keepAttachmentIds.length === 0) return false;

      clearStatus();
      const taken = takeDraft(conversationId);
      const applyAnswer = app.do.messages.expectChangedMessage();
      try {
        const input = { body: draft?.body ?? "", mentions: draft?.mentions, keepAttachmentIds };
        const edited = await apiEditMessage(session.accessToken, conversationId, message.id, input);
        if (app.account === account) applyAnswer(edited);
        return true;
      } catch (error) {
        if (app.account !== account) return false;
        taken.restore(draft);
        app.do.status.showError(error, "Не удалось изменить сообщение");
        return false;
      }
    },
  };
}
