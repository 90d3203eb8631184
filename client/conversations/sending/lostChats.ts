import { apiListMessages } from "../../core/endpoints/messages.ts";
import { hasErrorStatus } from "../../core/requests/ApiRequestError.ts";
import { changeStoredText, forgetCopiesOfOthers } from "../../core/storage/StoredText.ts";
import { announce } from "../../runtime/announce.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin, currentUserId, type Login } from "../../session/login.ts";
import { type DraftContent, draftOf, isUntouchedEdit } from "../drafts/composerDraft.ts";
import { draftStore } from "../drafts/draftStore.ts";
import { joinDrafts } from "../drafts/joinDrafts.ts";
import { conversationList, findConversation } from "../list/conversationList.ts";
import { requestIdOf } from "../messages/messageMerge.ts";
import { timeAfter } from "../ordering.ts";
import { allKeptWords, type KeptWords, lostSince } from "./keptWords.ts";
import { lossGuard } from "./lossGuard.ts";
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

/** Tabs that start together take turns, and what one has moved is no longer there for the next. */
export async function rescueFromLostChats(app: AppRuntime): Promise<void> {
  const login = currentLogin(app);
  if (!login) return;
  forgetCopiesOfOthers(currentUserId(app));
  app.resource(lossGuard);
  const rescue = () => rescueInTurn(app, login);
  await (globalThis.navigator.locks?.request("velmo.lostChats", rescue) ?? rescue());
}

/** Looks at chats that the list lacks. The server tells which of them are gone, and which merely have no row. */
async function rescueInTurn(app: AppRuntime, login: Login): Promise<void> {
  const drafts = app.resource(draftStore);
  // A chat's words go together, and the start may still be reading them. Read again, what another tab is in the middle
  // of writing would become a draft of this one, and stay when it is sent there.
  await (drafts.loaded ?? drafts.load());
  if (!login.isCurrent()) return;
  const written = [
    ...drafts.conversationIds,
    ...Object.keys(app.slice(failedSends).get().latest),
    ...allKeptWords(currentUserId(app)).map(({ conversationId }) => conversationId),
  ];
  for (const id of new Set(written)) {
    if (findConversation(app, id)) continue;
    const unsent = app.resource(outbox).messagesOf(id);
    const times = [
      ...draftsOf(app, id).map(({ draft }) => draft.updatedAt),
      ...unsent.map((one) => one.created_at),
      ...keptWordsOf(app, id).map(lostSince),
    ];
    if (times.length === 0 || times.some((time) => Date.parse(time) > Date.now() - PATIENCE_MS)) continue;
    const isGone = await apiListMessages(login.accessToken, id, 1).then(
      () => false,
      (error: unknown) => hasErrorStatus(error, 404),
    );
    if (!login.isCurrent()) return;
    if (!isGone) continue;
    // This start has them all from the device, where another tab may have moved them since.
    for (const draft of draftsOf(app, id)) {
      drafts.unread(draft.id);
      await drafts.load(draft.id);
    }
    if (!login.isCurrent()) return;
    if (holdsWords(app, id)) moveToSaved(app, id, "Чат больше недоступен. Неотправленное ждёт в «Избранном».");
  }
  await drafts.flushAll();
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
  const addToSaved = (draft: DraftContent) => {
    const held = drafts.getConversation(saved.id);
    // Above what may just be typed there, or the next letters would run into it.
    void app.do.drafts.replaceDraft(saved.id, held?.body ? joinDrafts(draft, held, held) : joinDrafts(held, draft));
  };
  const polls = unsent.messagesOf(conversationId).filter(({ pending_poll }) => pending_poll);
  for (const { key, text } of keptWordsOf(app, conversationId)) {
    const draft = draftOf({ body: text, mentions: [] });
    // A poll that has failed waits as a message.
    if (draft && !polls.some(({ body }) => text.startsWith(body))) addToSaved(draft);
    changeStoredText(key, null);
  }
  for (const { id, draft } of draftsOf(app, conversationId).toReversed()) {
    if (draft.mode === "voice") {
      const savedId = id.replace(conversationId, saved.id);
      void app.do.drafts.replaceDraft(savedId, draft);
      announce(app, "draftRead", { id: savedId });
    } else addToSaved(draft);
    void app.do.drafts.replaceDraft(id, null);
  }
  // Below whatever stands there, where it is seen.
  let created_at = new Date().toISOString();
  for (const message of unsent.messagesOf(conversationId)) {
    created_at = timeAfter(message.created_at, created_at);
    // A refused text has come back into the draft.
    if (requestIdOf(message) === failedRequestId) unsent.withdraw(message.id);
    else {
      // The saved chat takes no polls, and the body says the same.
      const asText = message.pending_poll && ({ content_kind: "message", pending_poll: undefined } as const);
      unsent.patch(requestIdOf(message), { ...WAITING, ...asText, created_at, conversation_id: saved.id });
    }
  }
  app.do.status.setNotice(notice);
}

/** Something was written in the chat that nobody else has. */
export function holdsWords(app: AppRuntime, conversationId: string): boolean {
  const unsent = app.resource(outbox).messagesOf(conversationId);
  return unsent.length + draftsOf(app, conversationId).length + keptWordsOf(app, conversationId).length > 0;
}

/** For a chat that the user gives up. */
export function forgetKeptWords(app: AppRuntime, conversationId: string): void {
  for (const { key } of keptWordsOf(app, conversationId)) changeStoredText(key, null);
}

function keptWordsOf(app: AppRuntime, conversationId: string): KeptWords[] {
  return allKeptWords(currentUserId(app)).filter((kept) => kept.conversationId === conversationId);
}

/** Those with something in them. */
function draftsOf(app: AppRuntime, conversationId: string) {
  const drafts = app.resource(draftStore);
  return drafts.idsOf(conversationId).flatMap((id) => {
    const draft = drafts.getConversation(id);
    if (!draft || isUntouchedEdit(draft)) return [];
    return draft.body.trim() || draft.attachments.length ? { id, draft } : [];
  });
}
