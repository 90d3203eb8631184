import type { AppRuntime } from "../../runtime/runtime.ts";
import { composerField } from "../drafts/composerState.ts";

/**
 * Opens the direct chat with somebody who was found through this field. The server may have to make it first, and what
 * is typed into the field until then is meant for the chat: it goes there, and the answer is true.
 */
export async function openAndWriteAhead(app: AppRuntime, userId: string, field: HTMLInputElement): Promise<boolean> {
  const query = field.value;
  const isOpened = await app.do.opening.openDirectChat(userId);
  if (!isOpened || !field.value.startsWith(query) || field.value === query) return false;
  if (document.activeElement === field) {
    await new Promise((resolve) => document.addEventListener("focusin", resolve, { once: true }));
  }
  app.resource(composerField).current?.insertText(field.value.slice(query.length));
  return true;
}
