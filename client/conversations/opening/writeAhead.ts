import { abortableDelay } from "../../core/scheduling/abortableDelay.ts";
import { isTouchedPhone } from "../../frame/layout/layoutState.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { draftOf } from "../drafts/composerDraft.ts";
import { composerField } from "../drafts/composerState.ts";
import { writableConversationId } from "../drafts/draftBinding.ts";
import { draftStore } from "../drafts/draftStore.ts";
import { joinDrafts } from "../drafts/joinDrafts.ts";
import { conversationList } from "../list/conversationList.ts";
import { pauseOfTyping } from "../sending/typingSignal.ts";

type Field = HTMLInputElement | HTMLTextAreaElement;

const COMPOSER_PATIENCE_MS = 1000;

/**
 * Opens the direct chat with somebody who was found through this field. The server may have to make it first, and what
 * is typed into the field until then is meant for the chat: it goes there, and the answer is true.
 */
export function openAndWriteAhead(app: AppRuntime, userId: string, field: HTMLInputElement): Promise<boolean> {
  return takeAlong(app, app.do.opening.openDirectChat(userId), field);
}

/**
 * For a chat that only the server can open. Until it has, the former one is on screen, and an Enter would send there
 * what is meant for the new one. So the words wait in a field that nobody sees.
 */
export function writeAhead(app: AppRuntime, opening: Promise<boolean>): Promise<boolean> {
  if (!isTouchedPhone()) void catchWords(app, opening);
  return opening;
}

async function catchWords(app: AppRuntime, opening: Promise<boolean>): Promise<void> {
  const { account } = app;
  const before = document.activeElement;
  const field = document.createElement("textarea");
  field.className = "srOnly writeAhead";
  field.ariaLabel = "Сообщение";
  // Whoever presses once more writes on.
  const earlier = document.querySelector<HTMLTextAreaElement>(".writeAhead");
  // Outside of an open dialog nothing takes the focus.
  (before?.closest("dialog") ?? document.body).append(field);
  field.focus({ preventScroll: true });
  // The caller hears of a failure, and the field must go all the same.
  const arriving = takeAlong(app, opening, field).catch(() => false);
  if (earlier) [field.value, earlier.value] = [earlier.value, ""];

  const haveArrived = await arriving;
  let seen: string | undefined;
  // Whoever writes on without looking must not end the sentence in the chat that is still open.
  while (!haveArrived && document.activeElement === field && seen !== field.value) {
    seen = field.value;
    await pauseOfTyping();
  }
  if (!haveArrived && app.account === account) keepUnsent(app, field.value);
  if (document.activeElement === field && before instanceof HTMLElement) before.focus({ preventScroll: true });
  field.remove();
}

/** Among the user's own saved messages: in any other chat the next Enter could send them to the wrong people. */
function keepUnsent(app: AppRuntime, body: string): void {
  const words = draftOf({ body, mentions: [] });
  const saved = app
    .slice(conversationList)
    .get()
    .conversations.find(({ type }) => type === "saved");
  if (!words || !saved) return;
  void app.do.drafts.replaceDraft(saved.id, joinDrafts(app.resource(draftStore).getConversation(saved.id), words));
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
