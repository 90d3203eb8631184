import { abortableDelay } from "../../core/scheduling/abortableDelay.ts";
import { isTouchedPhone } from "../../frame/layout/layoutState.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { draftOf } from "../drafts/composerDraft.ts";
import { composerField } from "../drafts/composerState.ts";
import { writableConversationId } from "../drafts/draftBinding.ts";
import { draftStore } from "../drafts/draftStore.ts";
import { joinDrafts } from "../drafts/joinDrafts.ts";
import { openConversation } from "../history/openConversation.ts";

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
  const { activeConversationId: origin } = app.slice(openConversation).get();
  const before = document.activeElement;
  const field = document.createElement("textarea");
  field.className = "srOnly";
  field.ariaLabel = "Сообщение";
  // Outside of an open dialog nothing takes the focus.
  (before?.closest("dialog") ?? document.body).append(field);
  field.focus({ preventScroll: true });

  await takeAlong(app, opening, field);
  const isOpened = await opening;
  const words = isOpened || !origin ? null : draftOf({ body: field.value, mentions: [] });
  if (words) {
    void app.do.drafts.replaceDraft(origin, joinDrafts(app.resource(draftStore).getConversation(origin), words));
  }
  if (document.activeElement === field) {
    if (words) app.do.drafts.focusComposer();
    else if (before instanceof HTMLElement) before.focus({ preventScroll: true });
  }
  field.remove();
  return isOpened;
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
  if (conversationId !== writableConversationId(app)) return false;
  app.resource(composerField).current?.insertText(field.value.slice(before.length));
  return true;
}
