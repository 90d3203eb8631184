import { apiEditMessage } from "../../core/endpoints/messages.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin, currentUserId } from "../../session/login.ts";
import { canEditMessage } from "../drafts/canEditMessage.ts";
import { correctionId, draftId, editOf } from "../drafts/composerDraft.ts";
import { composerContent, composerState } from "../drafts/composerState.ts";
import { booksOf, findOpenMessage, writableConversationId } from "../drafts/draftBinding.ts";
import { draftStore } from "../drafts/draftStore.ts";
import { findConversation } from "../list/conversationList.ts";
import { sendingQueues } from "./delivery.ts";
import { isRefusal } from "./outgoing.ts";
import { pauseOfTyping, typingSignal } from "./typingSignal.ts";

/** The texts that were saved from here, each behind its message's id: quick corrections arrive one after the other. */
const savedHere = new Set<string>();

export async function saveEdit(app: AppRuntime): Promise<boolean> {
  const { account } = app;
  const { drafts } = app.do;
  const login = currentLogin(app);
  const conversationId = writableConversationId(app);
  if (!login || !conversationId || booksOf(app, conversationId).claimsEnter?.()) return false;
  const { composerEditingMessageId } = app.slice(composerState).get();
  const isLeftAlone = drafts.watchComposer(conversationId);
  const message =
    findOpenMessage(app, conversationId, composerEditingMessageId) ??
    (await app.do.lostEdits.readEdited(conversationId, composerEditingMessageId));
  if (message === undefined || !isLeftAlone() || conversationId !== writableConversationId(app)) return false;
  if (!message || !canEditMessage(message, findConversation(app, conversationId), currentUserId(app))) {
    void app.do.lostEdits.explain("gone");
    return false;
  }
  const draft = drafts.composerDraftSnapshot();
  const files = draft?.attachments ?? [];
  // A recording is never shown among the attachments, and must not get lost for that.
  const keepAttachmentIds = (message.attachments ?? []).flatMap(({ id }) =>
    draft?.removedAttachmentIds?.includes(id) ? [] : id,
  );
  const input = { body: draft?.body ?? "", mentions: draft?.mentions, keepAttachmentIds, files };
  if (input.body.trim() === "" && keepAttachmentIds.length + files.length === 0) return false;
  const content = app.resource(composerContent);
  const current = editOf(message)?.body;
  if (![content.editedBody, input.body].includes(current) && !savedHere.has(message.id + current)) {
    content.editedBody = current;
    void app.do.lostEdits.explain("changed");
    return false;
  }
  savedHere.add(message.id + input.body);

  return saveCorrection(app, conversationId, message.id, async () => {
    const applyAnswer = app.do.messages.expectChangedMessage();
    const save = files.length > 0 ? (await import("./uploadMessage.ts")).uploadEdit : apiEditMessage;
    const edited = await save(login.accessToken, conversationId, message.id, input, account?.signal);
    if (app.account === account) applyAnswer(edited);
  });
}

/** It leaves the composer at once, and stays on the device until the server has taken it. */
export async function saveCorrection(
  app: AppRuntime,
  conversationId: string,
  messageId: string,
  save: () => Promise<void>,
): Promise<boolean> {
  const { account } = app;
  const { drafts } = app.do;
  const { saving } = booksOf(app, conversationId);
  const id = correctionId(conversationId, messageId);
  const store = app.resource(draftStore);
  store.update(id, drafts.composerDraftSnapshot());
  const correction = store.getConversation(id);
  if (correction) saving.add(correction);
  void store.flush(id);
  void drafts.replaceDraft(draftId(conversationId, "edit"), null);
  app.resource(typingSignal).stop(conversationId);
  const isUntouched = drafts.watchComposer(conversationId);
  /** False once the user has taken it up again. */
  const isWaiting = () => app.account === account && correction !== null && store.getConversation(id) === correction;

  try {
    // Two quick corrections of one message must not swap.
    await app.resource(sendingQueues).run(id, save);
    if (isWaiting()) void drafts.replaceDraft(id, null);
    return true;
  } catch (error) {
    if (app.account !== account) return false;
    const wasWaiting = isWaiting();
    if (correction) saving.delete(correction);
    drafts.reconcileWithOpenWindow();
    // Its event has come, and only the answer was lost.
    if (wasWaiting && !isWaiting()) return true;
    app.do.status.showFailedAction(error, "Не удалось изменить сообщение");
    if (!wasWaiting || !isRefusal(error)) return false;
    await pauseOfTyping();
    if (isWaiting() && isUntouched()) drafts.resumeCorrection(conversationId, messageId);
    return false;
  }
}
