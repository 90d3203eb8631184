import { apiEditMessage, apiListMessages } from "../../core/endpoints/messages.ts";
import { UnsendableError } from "../../core/requests/ApiRequestError.ts";
import type { Message } from "../../records/message.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin, currentUserId } from "../../session/login.ts";
import { canEditMessage } from "../drafts/canEditMessage.ts";
import { correctionId, draftId } from "../drafts/composerDraft.ts";
import { composerState } from "../drafts/composerState.ts";
import { booksOf, findOpenMessage, writableConversationId } from "../drafts/draftBinding.ts";
import { draftStore } from "../drafts/draftStore.ts";
import { findConversation } from "../list/conversationList.ts";
import { sendingQueues } from "./delivery.ts";
import { pauseOfTyping, typingSignal } from "./typingSignal.ts";

const GONE = "Редактируемое сообщение относится к другому чату или больше недоступно.";

export async function saveEdit(app: AppRuntime): Promise<boolean> {
  const { account } = app;
  const login = currentLogin(app);
  const conversationId = writableConversationId(app);
  if (!login || !conversationId || booksOf(app, conversationId).claimsEnter?.()) return false;
  const { composerEditingMessageId: messageId } = app.slice(composerState).get();
  const draft = app.do.drafts.composerDraftSnapshot();
  const body = draft?.body ?? "";
  const files = draft?.attachments ?? [];

  // A recording is never shown among the attachments, and must not get lost for that.
  const keptIn = (message: Message | null) =>
    (message?.attachments ?? []).flatMap(({ id }) => (draft?.removedAttachmentIds?.includes(id) ? [] : id));
  const isEditable = (message: Message) =>
    canEditMessage(message, findConversation(app, conversationId), currentUserId(app));

  const shown = findOpenMessage(app, conversationId, messageId);
  const hasKept = shown ? keptIn(shown).length > 0 : draft?.removedAttachmentIds !== undefined;
  if (body.trim() === "" && !hasKept && files.length === 0) return false;
  if (shown && !isEditable(shown)) {
    app.do.status.setErrorText(GONE);
    return false;
  }

  return saveCorrection(app, conversationId, messageId, async () => {
    const { accessToken } = login;
    const message = shown ?? (await readMessage(accessToken, conversationId, messageId));
    if (!message || !isEditable(message)) throw new UnsendableError(GONE);
    const input = { body, mentions: draft?.mentions, keepAttachmentIds: keptIn(message), files };
    const applyAnswer = app.do.messages.expectChangedMessage();
    const save = files.length > 0 ? (await import("./uploadMessage.ts")).uploadEdit : apiEditMessage;
    const edited = await save(accessToken, conversationId, messageId, input, account?.signal);
    if (app.account === account) applyAnswer(edited);
  });
}

/** For one outside the loaded history. */
async function readMessage(accessToken: string, conversationId: string, messageId: string) {
  const place = { aroundMessageId: messageId };
  const { messages } = await apiListMessages(accessToken, conversationId, 1, null, place);
  return messages.find(({ id }) => id === messageId);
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
    if (!wasWaiting) return false;
    await pauseOfTyping();
    if (isWaiting() && isUntouched()) drafts.resumeCorrection(conversationId, messageId);
    return false;
  }
}
