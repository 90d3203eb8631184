import { abortableDelay } from "../../core/scheduling/abortableDelay.ts";
import { isTouchedPhone } from "../../frame/layout/layoutState.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { draftOf } from "../drafts/composerDraft.ts";
import { composerField } from "../drafts/composerState.ts";
import { writableConversationId } from "../drafts/draftBinding.ts";
import { draftStore } from "../drafts/draftStore.ts";
import { joinDrafts } from "../drafts/joinDrafts.ts";
import { openConversation } from "../history/openConversation.ts";
import { conversationList, findConversation } from "../list/conversationList.ts";
import { pauseOfTyping } from "../sending/typingSignal.ts";

type Field = HTMLInputElement | HTMLTextAreaElement;

const COMPOSER_PATIENCE_MS = 1000;

/**
 * Opens the direct chat with somebody who was found through this field. The server may have to make it first, and what
 * is typed into the field until then is meant for the chat: it goes there, and the answer is true.
 */
export function openAndWriteAhead(app: AppRuntime, userId: string, field: HTMLInputElement): Promise<boolean> {
  return takeAlong(app, whenOpen(app, userId, app.do.opening.openDirectChat(userId)), field);
}

/**
 * For a chat that only the server can open. Until it has, the former one is on screen, and an Enter would send there
 * what is meant for the new one. So the words wait in a field that nobody sees. `targetId` says whom or what they are for.
 */
export function writeAhead(app: AppRuntime, targetId: string, opening: Promise<boolean>): Promise<boolean> {
  if (!isTouchedPhone()) void catchWords(app, targetId, opening);
  return opening;
}

async function catchWords(app: AppRuntime, targetId: string, opening: Promise<boolean>): Promise<void> {
  const before = document.activeElement;
  const field = document.createElement("textarea");
  field.className = "srOnly";
  field.ariaLabel = "Сообщение";
  field.name = `ahead:${targetId}`;
  // A further press for the same chat overtakes the earlier one, and not its words.
  const earlier = document.querySelector<Field>(`textarea[name="${CSS.escape(field.name)}"]`);
  // Outside of an open dialog nothing takes the focus.
  (before?.closest("dialog") ?? document.body).append(field);
  field.focus({ preventScroll: true });
  // Whoever sees nothing happen reloads the page.
  const leaving = new AbortController();
  addEventListener(
    "pagehide",
    () => {
      addToSaved(app, field.value);
      field.value = "";
    },
    leaving,
  );
  // The caller hears of a failure, and the field must go all the same.
  const arriving = takeAlong(app, whenOpen(app, targetId, opening), field).catch(() => false);
  if (earlier) {
    field.value = earlier.value;
    earlier.value = earlier.name = "";
  }
  const haveArrived = await arriving;
  if (!haveArrived) await keepUnsent(app, field);
  if (document.activeElement === field && before instanceof HTMLElement) before.focus({ preventScroll: true });
  leaving.abort();
  field.remove();
}

/** News of a new chat may come before the answer. A further press then finds the chat listed, and opens it at once. */
function whenOpen(app: AppRuntime, targetId: string, opening: Promise<boolean>): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const stop = app.slice(openConversation).store.subscribe(({ activeConversationId: id }) => {
      if (findConversation(app, id)?.peer_user_id === targetId) resolve(true);
    });
    opening.finally(stop).then(resolve, reject);
  });
}

/**
 * Whoever writes without looking must not end the sentence in the chat that is still open. So the field is theirs until
 * they turn elsewhere, and all that was written waits among their own saved messages.
 */
async function keepUnsent(app: AppRuntime, field: Field): Promise<void> {
  const { account } = app;
  for (let hasWritten = false; ;) {
    const body = field.value;
    const isLeft = document.activeElement !== field;
    if (!isLeft) await pauseOfTyping();
    if (app.account !== account) return;
    if (field.value !== body) continue;
    hasWritten ||= body !== "";
    addToSaved(app, body);
    field.value = "";
    if (isLeft || !hasWritten) return;
  }
}

function addToSaved(app: AppRuntime, body: string): void {
  const words = draftOf({ body, mentions: [] });
  const { conversations } = app.slice(conversationList).get();
  const id = conversations.find(({ type }) => type === "saved")?.id;
  if (!words || !id) return;
  void app.do.drafts.replaceDraft(id, joinDrafts(app.resource(draftStore).getConversation(id), words));
  app.do.status.setNotice("Написанное не отправлено и ждёт в «Избранном».");
}

async function takeAlong(app: AppRuntime, opening: Promise<boolean>, field: Field): Promise<boolean> {
  const before = field.value;
  const isOpened = await opening;
  const conversationId = writableConversationId(app);
  if (!isOpened || !conversationId) return false;
  if (document.activeElement === field) {
    const focused = new Promise((resolve) => document.addEventListener("focusin", resolve, { once: true }));
    // A recording, say, stands in the composer's place.
    await Promise.race([focused, abortableDelay(COMPOSER_PATIENCE_MS)]);
  }
  const composer = app.resource(composerField).current;
  if (!composer || conversationId !== writableConversationId(app)) return false;
  if (!field.value.startsWith(before) || field.value === before) return false;
  composer.insertText(field.value.slice(before.length));
  return true;
}
