import { apiEditMessage } from "../../core/endpoints/messages.ts";
import type { Message } from "../../records/message.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin, currentUserId } from "../../session/login.ts";
import { canEditMessage } from "../drafts/canEditMessage.ts";
import { correctionId, draftId, editOf } from "../drafts/composerDraft.ts";
import { composerContent, composerState } from "../drafts/composerState.ts";
import { booksOf, findOpenMessage, writableConversationId } from "../drafts/draftBinding.ts";
import { draftStore } from "../drafts/draftStore.ts";
import type { Obstacle } from "../drafts/lostEdits.ts";
import { findConversation } from "../list/conversationList.ts";
import { sendingQueues } from "./delivery.ts";
import { isRefusal } from "./outgoing.ts";
import { pauseOfTyping, typingSignal } from "./typingSignal.ts";

/** The texts that the user knows of, each behind its message's id: saved from here, or asked about. */
const knownTexts = new Set<string>();

export async function saveEdit(app: AppRuntime): Promise<boolean> {
  const { account } = app;
  const { drafts, lostEdits } = app.do;
  const login = currentLogin(app);
  const conversationId = writableConversationId(app);
  if (!login || !conversationId || booksOf(app, conversationId).claimsEnter?.()) return false;
  const { composerEditingMessageId: messageId } = app.slice(composerState).get();
  const draft = drafts.composerDraftSnapshot();
  const body = draft?.body ?? "";
  const files = draft?.attachments ?? [];
  const content = app.resource(composerContent);
  const { editedBody } = content;

  // A recording is never shown among the attachments, and must not get lost for that.
  const keptIn = (message: Message | null) =>
    (message?.attachments ?? []).flatMap(({ id }) => (draft?.removedAttachmentIds?.includes(id) ? [] : id));

  function obstacleIn(message: Message): Obstacle | undefined {
    if (!canEditMessage(message, findConversation(app, conversationId), currentUserId(app))) return "gone";
    const current = editOf(message)?.body;
    const isExpected = [editedBody, body].includes(current) || knownTexts.has(messageId + current);
    knownTexts.add(messageId + (isExpected ? body : current));
    return isExpected ? undefined : "changed";
  }

  const shown = findOpenMessage(app, conversationId, messageId);
  const hasKept = shown ? keptIn(shown).length > 0 : draft?.removedAttachmentIds !== undefined;
  if (body.trim() === "" && !hasKept && files.length === 0) return false;
  const obstacle = shown && obstacleIn(shown);
  if (obstacle) {
    content.editedBody = editOf(shown)?.body;
    void lostEdits.explain(obstacle);
    return false;
  }

  return saveCorrection(app, conversationId, messageId, async () => {
    const { accessToken } = login;
    const message = shown ?? (await lostEdits.readEdited(accessToken, conversationId, messageId, obstacleIn));
    const input = { body, mentions: draft?.mentions, keepAttachmentIds: keptIn(message), files };
    const applyAnswer = app.do.messages.expectChangedMessage();
    const save = files.length > 0 ? (await import("./uploadMessage.ts")).uploadEdit : apiEditMessage;
    const edited = await save(accessToken, conversationId, messageId, input, account?.signal);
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
    // The chat's row hears of it, too: the user may have gone on to another chat.
    store.writeAgain(id);
    void store.flush(id);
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
