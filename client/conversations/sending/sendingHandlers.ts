import { newClientRequestId } from "../../core/requests/clientRequestId.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentSession } from "../../session/sessionState.ts";
import { type DraftContent, isUntouchedEdit } from "../drafts/composerDraft.ts";
import { composerMode, composerState, writableConversationId } from "../drafts/composerState.ts";
import { draftStore } from "../drafts/draftStore.ts";
import { findOpenMessage, openConversation } from "../history/openConversation.ts";
import { findConversation } from "../list/conversationList.ts";
import { requestIdOf } from "../messages/messageMerge.ts";
import { buildOptimisticMessage, fileTooLargeMessage } from "../messages/optimisticMessages.ts";
import { deliver, sendInRow } from "./delivery.ts";
import { enteredDraft } from "./enteredDraft.ts";
import { isWaiting, outbox } from "./outbox.ts";
import { isRefusal, type Outgoing, type SendOutcome } from "./outgoing.ts";
import { insertReplyLinks } from "./replyLinks.ts";
import { saveEdit } from "./saveEdit.ts";
import { pauseOfTyping, typingSignal } from "./typingSignal.ts";

/** None of them rejects. Failures are shown here, and what was written is given back here. */
export interface SendingHandlers {
  /** The one door for every kind of message. It is on screen and on the device when the call returns. */
  sendMessage(conversationId: string, outgoing: Outgoing): Promise<SendOutcome>;
  /** Sends what the composer holds: a forward with its note, else text and files, else a sticker. */
  sendComposerMessage(): Promise<boolean>;
  /** With it go all of the chat that found no way to the server, in the order in which they were written. */
  resendFailedMessage(messageId: string): Promise<boolean>;
  /** Saves what the composer holds as the content of the message being edited. */
  editMessage(): Promise<boolean>;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    sending: SendingHandlers;
  }
}

/** A poll's dialog and a forward's card say it themselves. */
const FAILURE_TEXTS: Partial<Record<Outgoing["kind"], string>> = {
  text: "Не удалось отправить сообщение",
  voice: "Не удалось отправить голосовое сообщение",
  sticker: "Не удалось отправить стикер",
  gif: "Не удалось отправить GIF",
};

const COMMENT_WAITS = "Комментарий не отправлен и ждёт под своей публикацией.";

/** A text waits for failed messages that go out again, but not for ever. */
const FILES_PATIENCE_MS = 3000;

export function createSendingHandlers(app: AppRuntime): SendingHandlers {
  const composer = app.slice(composerState);

  function clearStatus() {
    app.do.status.setErrorText("");
    app.do.status.setNotice("");
  }

  async function reported(
    delivery: Promise<SendOutcome>,
    failureText: string | undefined,
    conversationId: string,
  ): Promise<SendOutcome> {
    const { account } = app;
    const outcome = await delivery;
    const chat = findConversation(app, conversationId);
    // That a chat has gone is said elsewhere.
    if (outcome.ok || !failureText || app.account !== account || !chat) return outcome;
    const isComment = chat.discussion && !chat.discussion.is_thread;
    const isLeft = app.slice(openConversation).get().activeConversationId !== conversationId;
    const tooLarge = fileTooLargeMessage(outcome.error);
    if (tooLarge) app.do.status.setNotice(tooLarge);
    // No row of the list will show it.
    else if (isComment && isLeft) app.do.status.setErrorText(COMMENT_WAITS);
    else app.do.status.showError(outcome.error, failureText);
    return outcome;
  }

  /** `replyId` is for a draft that answers a message which is not loaded. */
  async function send(conversationId: string, outgoing: Outgoing, replyId?: string): Promise<SendOutcome> {
    const { account } = app;
    const user = currentSession(app)?.user;
    if (!user || !conversationId) return { ok: false, error: new Error("Нет активного чата") };
    const { kind, keptByCaller, after, clientRequestId = newClientRequestId() } = outgoing;
    const files = kind === "voice" ? [outgoing.file] : kind === "text" ? outgoing.files : undefined;
    const voiceDurationMs = kind === "voice" ? outgoing.durationMs : undefined;
    const copy =
      kind === "forward"
        ? outgoing.copy
        : buildOptimisticMessage(user, conversationId, { ...outgoing, clientRequestId, files, voiceDurationMs });
    if (replyId) copy.reply_to_message_id = replyId;
    clearStatus();
    const inMemoryOnly = keptByCaller || kind === "forward";
    const post = kind === "forward" ? outgoing.post : undefined;
    const delivery = deliver(app, copy, { files, post, inMemoryOnly, after });
    const outcome = await reported(delivery, inMemoryOnly ? undefined : FAILURE_TEXTS[kind], conversationId);
    if (!outcome.ok && inMemoryOnly && app.account === account) {
      app.do.messages.removeMessageLocally(copy.id, conversationId);
      // The chat's row still shows the copy as its last message.
      void app.do.listLoading.refreshConversationListAnew();
    }
    return outcome;
  }

  /**
   * The draft goes only now that its message is kept. It comes back to be changed, unless the user has written since.
   * What found no way to the server waits in its bubble: back in the field it would run into the next message.
   */
  async function takeDraft(conversationId: string, sent: Promise<SendOutcome>, draft: DraftContent) {
    app.resource(typingSignal).stop(conversationId);
    void app.do.drafts.replaceDraft(conversationId, null);
    const isUntouched = app.do.drafts.watchComposer(conversationId);
    const { ok } = await sent;
    const isRefused = () => app.resource(outbox).get(draft.failedRequestId ?? "")?.message.refused;
    if (isRefused()) {
      await pauseOfTyping();
      if (isRefused() && isUntouched()) void app.do.drafts.replaceDraft(conversationId, draft);
    }
    return ok;
  }

  return {
    async sendMessage(conversationId, outgoing) {
      const takesReply = outgoing.replyTarget === undefined && outgoing.kind !== "text" && outgoing.kind !== "forward";
      const isOpen = () => conversationId === writableConversationId(app) && composerMode(app) === "compose";
      const replyTarget = takesReply && isOpen() && composer.get().composerReplyTarget;
      if (!replyTarget) return send(conversationId, outgoing);

      const sent = send(conversationId, { ...outgoing, replyTarget });
      app.do.drafts.clearReplyTarget();
      const isUntouched = app.do.drafts.watchComposer(conversationId);
      const outcome = await sent;
      // Who has named the request will make it again, and needs the reply for it. A voice note waits in its bubble.
      const isMadeAgain = outgoing.clientRequestId && outgoing.kind !== "voice";
      const comesBack = !outcome.ok && (isMadeAgain || isRefusal(outcome.error));
      if (comesBack && isOpen() && isUntouched()) app.do.drafts.selectReplyTarget(replyTarget.id, replyTarget);
      return outcome;
    },

    async sendComposerMessage() {
      const conversationId = writableConversationId(app);
      const draft = enteredDraft(app);
      if (draft?.mode === "forward") return app.do.forwarding.sendStagedForward(conversationId);
      if (draft?.mode !== "compose") return false;
      const { sticker, attachments: files, mentions, replyToMessageId } = draft;
      const isBlank = draft.body.trim() === "" && files.length === 0;
      if (isBlank && !sticker) return false;

      const body = insertReplyLinks(draft.body, draft.quotes ?? []);
      const unsent = app.resource(outbox);
      const { failedRequestId, textId } = draft;
      // Unchanged, it is the same request once more.
      const clientRequestId = failedRequestId ?? newClientRequestId();
      const outgoing: Outgoing = {
        ...(isBlank && sticker ? { kind: "sticker", sticker } : { kind: "text", body, mentions, files }),
        replyTarget: composer.get().composerReplyTarget,
        clientRequestId,
      };
      const sent = send(conversationId, outgoing, replyToMessageId);
      const corrected = unsent.get(textId)?.message;
      if (corrected?.delivery_status === "failed") app.do.messages.removeMessageLocally(corrected.id, conversationId);
      return takeDraft(conversationId, sent, { ...draft, failedRequestId: clientRequestId });
    },

    async resendFailedMessage(messageId) {
      const conversationId = app.slice(openConversation).get().activeConversationId;
      const shown = findOpenMessage(app, conversationId, messageId);
      const unsent = app.resource(outbox);
      const message = shown && unsent.get(requestIdOf(shown))?.message;
      if (!currentSession(app) || message?.delivery_status !== "failed") return false;

      clearStatus();
      const together = isWaiting(message) ? unsent.messagesOf(conversationId).filter(isWaiting) : [message];
      const hasFiles = together.some(({ attachments }) => attachments?.length);
      const sent = sendInRow(
        app,
        conversationId,
        together,
        (one, after) =>
          reported(deliver(app, one, { after }), "Не удалось повторно отправить сообщение", conversationId),
        hasFiles ? FILES_PATIENCE_MS : undefined,
      );
      const draft = app.resource(draftStore).getConversation(conversationId);
      if (draft?.failedRequestId === requestIdOf(message)) return takeDraft(conversationId, sent, draft);
      return (await sent).ok;
    },

    async editMessage() {
      const edit = enteredDraft(app);
      if (edit?.mode !== "edit") return false;
      clearStatus();
      if (!isUntouchedEdit(edit)) return saveEdit(app, edit);
      // Or everybody would read "изменено" under a message that is as it was.
      app.do.drafts.cancelMessageEdit();
      return true;
    },
  };
}
