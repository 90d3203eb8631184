import { apiEditMessage, apiListMessages } from "../../core/endpoints/messages.ts";
import { UnsendableError } from "../../core/requests/ApiRequestError.ts";
import type { Message } from "../../records/message.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin, currentUserId } from "../../session/login.ts";
import { canEditMessage } from "../display/conversationTexts.ts";
import { type ComposerDraft, conversationOfDraft, draftId } from "../drafts/composerDraft.ts";
import { writableConversationId } from "../drafts/composerState.ts";
import { draftStore } from "../drafts/draftStore.ts";
import { findOpenMessage } from "../history/openConversation.ts";
import { findConversation } from "../list/conversationList.ts";
import { sendingQueues } from "./delivery.ts";
import { pauseOfTyping, typingSignal } from "./typingSignal.ts";

const GONE = "Редактируемое сообщение относится к другому чату или больше недоступно.";

export async function saveEdit(app: AppRuntime, edit: ComposerDraft): Promise<boolean> {
  const { account } = app;
  const login = currentLogin(app);
  if (!login) return false;
  const conversationId = writableConversationId(app);
  const { editingMessageId: messageId, body, mentions, attachments: files, removedAttachmentIds } = edit;

  // A recording is never shown among the attachments, and must not get lost for that.
  const keptIn = (message: Message) =>
    (message.attachments ?? []).flatMap(({ id }) => (removedAttachmentIds?.includes(id) ? [] : id));
  const isEditable = (message: Message) =>
    canEditMessage(message, findConversation(app, conversationId), currentUserId(app));

  const shown = findOpenMessage(app, conversationId, messageId);
  const hasKept = shown ? keptIn(shown).length > 0 : removedAttachmentIds !== undefined;
  if (body.trim() === "" && !hasKept && files.length === 0) return false;
  if (shown && !isEditable(shown)) {
    app.do.status.setErrorText(GONE);
    return false;
  }

  return saveCorrection(app, draftId(conversationId, "edit", messageId), async () => {
    const { accessToken } = login;
    const message = shown ?? (await readMessage(accessToken, conversationId, messageId));
    if (!message || !isEditable(message)) throw new UnsendableError(GONE);
    const input = { body, mentions, keepAttachmentIds: keptIn(message), files };
    const save = files.length > 0 ? (await import("./uploadMessage.ts")).uploadEdit : apiEditMessage;
    const request = () => save(accessToken, conversationId, messageId, input, account?.signal);
    const expected = shown && { ...shown, body, mentions: [...mentions], edited_at: new Date().toISOString() };
    await app.do.messages.changeMessage(request, expected);
  });
}

/** For one outside the loaded history. */
async function readMessage(accessToken: string, conversationId: string, messageId: string) {
  const place = { aroundMessageId: messageId };
  const { messages } = await apiListMessages(accessToken, conversationId, 1, null, place);
  return messages.find(({ id }) => id === messageId);
}

/** The edit leaves the field at once, and stays on the device until the server has taken it. */
export async function saveCorrection(app: AppRuntime, id: string, save: () => Promise<void>): Promise<boolean> {
  const { account } = app;
  const { drafts } = app.do;
  const store = app.resource(draftStore);
  const edit = store.getConversation(id);
  if (!edit) return false;
  const conversationId = conversationOfDraft(id);
  void drafts.replaceDraft(id, { ...edit, place: "sending" });
  const sent = store.getConversation(id);
  app.resource(typingSignal).stop(conversationId);
  const isUntouched = drafts.watchComposer(conversationId);
  /** False once the user has taken it up again. */
  const isSending = () => app.account === account && store.getConversation(id) === sent;

  try {
    // Two quick corrections of one message must not swap.
    await app.resource(sendingQueues).run(id, save);
    if (isSending()) void drafts.replaceDraft(id, null);
    return true;
  } catch (error) {
    if (app.account !== account) return false;
    const isGivenBack = isSending();
    if (isGivenBack) void drafts.replaceDraft(id, { ...edit, place: "aside" });
    drafts.reconcileWithOpenWindow();
    // Its event has come, and only the answer was lost.
    if (isGivenBack && !store.getConversation(id)) return true;
    app.do.status.showFailedAction(error, "Не удалось изменить сообщение");
    if (!isGivenBack) return false;
    await pauseOfTyping();
    if (isUntouched()) drafts.openDraft(id);
    return false;
  }
}
