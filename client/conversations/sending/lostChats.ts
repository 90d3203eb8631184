import { apiListMessages } from "../../core/endpoints/messages.ts";
import { hasErrorStatus } from "../../core/requests/ApiRequestError.ts";
import { announce } from "../../runtime/announce.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin } from "../../session/login.ts";
import { draftStore } from "../drafts/draftStore.ts";
import { joinDrafts } from "../drafts/joinDrafts.ts";
import { conversationList, findConversation } from "../list/conversationList.ts";
import { requestIdOf } from "../messages/messageMerge.ts";
import { timeAfter } from "../ordering.ts";
import { failedSends, outbox } from "./outbox.ts";

/** Who was removed by mistake is soon back, and finds their words where they were. */
const PATIENCE_MS = 24 * 60 * 60_000;

/** As something that found no way to the server, and answers nothing. */
const WAITING = {
  delivery_status: "failed",
  refused: false,
  reply_to_message_id: undefined,
  reply_preview: undefined,
} as const;

/** Looks at chats that the list lacks. The server tells which of them are gone, and which merely have no row. */
export async function rescueFromLostChats(app: AppRuntime): Promise<void> {
  const login = currentLogin(app);
  if (!login) return;
  const written = [...app.resource(draftStore).conversationIds, ...Object.keys(app.slice(failedSends).get().latest)];
  for (const id of new Set(written)) {
    if (findConversation(app, id)) continue;
    const unsent = app.resource(outbox).messagesOf(id);
    const times = [...draftsOf(app, id).map(({ draft }) => draft.updatedAt), ...unsent.map((one) => one.created_at)];
    if (times.length === 0 || times.some((time) => Date.parse(time) > Date.now() - PATIENCE_MS)) continue;
    const isGone = await apiListMessages(login.accessToken, id, 1).then(
      () => false,
      (error: unknown) => hasErrorStatus(error, 404),
    );
    if (!login.isCurrent()) return;
    if (isGone) moveToSaved(app, id, "Чат больше недоступен. Неотправленное ждёт в «Избранном».");
  }
}

/** For words that nobody can get back to: they wait among the user's own saved messages. */
export function moveToSaved(app: AppRuntime, conversationId: string, notice: string): void {
  const drafts = app.resource(draftStore);
  const unsent = app.resource(outbox);
  const saved = app
    .slice(conversationList)
    .get()
    .conversations.find(({ type }) => type === "saved");
  if (!saved) return;
  const failedRequestId = drafts.getConversation(conversationId)?.failedRequestId;
  for (const { id, draft } of draftsOf(app, conversationId).toReversed()) {
    const isVoice = draft.mode === "voice";
    const savedId = isVoice ? id.replace(conversationId, saved.id) : saved.id;
    const held = drafts.getConversation(savedId);
    // Above what may just be typed there, or the next letters would run into it.
    const joined = isVoice ? draft : held?.body ? joinDrafts(draft, held, held) : joinDrafts(held, draft);
    void app.do.drafts.replaceDraft(savedId, joined);
    void app.do.drafts.replaceDraft(id, null);
    if (isVoice) announce(app, "draftRead", { id: savedId });
  }
  // Below whatever stands there, where it is seen.
  let created_at = new Date().toISOString();
  for (const message of unsent.messagesOf(conversationId)) {
    created_at = timeAfter(message.created_at, created_at);
    // A refused text has come back into the draft.
    if (requestIdOf(message) === failedRequestId) unsent.withdraw(message.id);
    else unsent.patch(requestIdOf(message), { ...WAITING, created_at, conversation_id: saved.id });
  }
  app.do.status.setNotice(notice);
}

/** Those with something in them. */
export function draftsOf(app: AppRuntime, conversationId: string) {
  const drafts = app.resource(draftStore);
  return drafts.idsOf(conversationId).flatMap((id) => {
    const draft = drafts.getConversation(id);
    return draft?.body.trim() || draft?.attachments.length ? { id, draft } : [];
  });
}
