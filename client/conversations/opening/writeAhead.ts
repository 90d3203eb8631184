import { abortableDelay } from "../../core/scheduling/abortableDelay.ts";
import { isTouchedPhone } from "../../frame/layout/layoutState.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { type DraftContent, draftOf } from "../drafts/composerDraft.ts";
import { composerField } from "../drafts/composerState.ts";
import { writableConversationId } from "../drafts/draftBinding.ts";
import { draftStore } from "../drafts/draftStore.ts";
import { joinDrafts } from "../drafts/joinDrafts.ts";
import { conversationList } from "../list/conversationList.ts";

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
 * what is meant for the new one. So the words wait in a field that nobody sees, and stay unsent where none opens.
 */
export async function writeAhead(app: AppRuntime, opening: Promise<boolean>): Promise<boolean> {
  if (isTouchedPhone()) return opening;
  const { account } = app;
  const origin = writableConversationId(app);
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
  const isTaken = takeAlong(app, opening, field).catch(() => false);
  if (earlier) [field.value, earlier.value] = [earlier.value, ""];

  const words = (await isTaken) || app.account !== account ? null : draftOf({ body: field.value, mentions: [] });
  const hasFocus = () => document.activeElement === field;
  if (words && keepUnsent(app, origin, words) && hasFocus()) app.resource(composerField).current?.focus("end");
  if (hasFocus() && before instanceof HTMLElement) before.focus({ preventScroll: true });
  field.remove();
  return opening;
}

/** In the composer that is still on screen, which is then the answer; else among the user's own saved messages. */
function keepUnsent(app: AppRuntime, origin: string, words: DraftContent): boolean {
  // Behind a dialog nobody would see them there, and the next message would take them along.
  const isShown = app.resource(composerField).current !== null && !document.querySelector("dialog:modal");
  const isThere = isShown && origin !== "" && origin === writableConversationId(app);
  const { conversations } = app.slice(conversationList).get();
  const id = isThere ? origin : conversations.find(({ type }) => type === "saved")?.id;
  if (!id) return false;
  void app.do.drafts.replaceDraft(id, joinDrafts(app.resource(draftStore).getConversation(id), words));
  if (!isThere) app.do.status.setNotice("Написанное не отправлено и ждёт в «Избранном».");
  return isThere;
}

async function takeAlong(app: AppRuntime, opening: Promise<boolean>, field: Field): Promise<boolean> {
  const before = field.value;
  const isOpened = await opening;
  const conversationId = writableConversationId(app);
  if (!isOpened || !conversationId || !field.value.startsWith(before) || field.value === before) return false;
  if (document.activeElement === field) {
    const focused = new Promise((resolve) => document.addEventListener("focusin", resolve, { once: true }));
    // A recording, say, stands in the composer's place.
    await Promise.race([focused, abortableDelay(COMPOSER_PATIENCE_MS)]);
  }
  const composer = app.resource(composerField).current;
  if (!composer || conversationId !== writableConversationId(app)) return false;
  composer.insertText(field.value.slice(before.length));
  return true;
}
