import { abortableDelay } from "../../core/scheduling/abortableDelay.ts";
import { isTouchedPhone } from "../../frame/layout/layoutState.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { composerField } from "../drafts/composerState.ts";
import { writableConversationId } from "../drafts/draftBinding.ts";

const COMPOSER_PATIENCE_MS = 1000;

/**
 * Opens the direct chat with somebody who was found through this field. The server may have to make it first, and what
 * is typed into the field until then is meant for the chat: it goes there, and the answer is true.
 */
export function openAndWriteAhead(app: AppRuntime, userId: string, field: HTMLInputElement): Promise<boolean> {
  return writeAhead(app, field, app.do.opening.openDirectChat(userId));
}

/** For a press that opens a chat when the server has answered: until then a field out of sight takes what is typed. */
export async function writeAheadUnseen(app: AppRuntime, opening: Promise<boolean>): Promise<boolean> {
  if (isTouchedPhone()) return opening;
  const before = document.activeElement;
  const field = document.createElement("input");
  field.className = "srOnly";
  field.ariaLabel = "Сообщение";
  document.body.append(field);
  field.focus({ preventScroll: true });
  try {
    await writeAhead(app, field, opening);
  } finally {
    if (document.activeElement === field && before instanceof HTMLElement) before.focus({ preventScroll: true });
    field.remove();
  }
  return opening;
}

async function writeAhead(app: AppRuntime, field: HTMLInputElement, opening: Promise<boolean>): Promise<boolean> {
  const query = field.value;
  const isOpened = await opening;
  const conversationId = writableConversationId(app);
  if (!isOpened || !conversationId || !field.value.startsWith(query) || field.value === query) return false;
  if (document.activeElement === field) {
    const focused = new Promise((resolve) => document.addEventListener("focusin", resolve, { once: true }));
    // A recording, say, stands in the composer's place.
    await Promise.race([focused, abortableDelay(COMPOSER_PATIENCE_MS)]);
  }
  if (conversationId !== writableConversationId(app)) return false;
  app.resource(composerField).current?.insertText(field.value.slice(query.length));
  return true;
}
