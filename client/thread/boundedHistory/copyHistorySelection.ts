import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { renderMarkdown } from "../../content/markdown/messageMarkdown.ts";
import { openConversation } from "../../conversations/history/openConversation.ts";
import { compareMessages, sortUniqueMessages } from "../../conversations/messages/messageOrder.ts";
import { withStoredHistory } from "../../conversations/storedHistory/storedHistory.ts";
import { messageText } from "../../core/messageText/messageText.ts";
import { selectableTextOf } from "../../core/messageSelection/selectableText.ts";
import {
  type MessageSelection,
  orderSelectionEnds,
  selectedPieces,
} from "../../core/messageSelection/selectionPoints.ts";
import type { Message } from "../../records/message.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";

/** The text between the two ends, also of messages that are not on the page or no longer in memory. */
export async function copyHistorySelection(
  app: AppRuntime,
  body: HTMLElement | null,
  selection: MessageSelection,
): Promise<string> {
  const [first, last] = orderSelectionEnds(selection);
  const drawn = new Map<string, string[]>();
  for (const { element, start, end } of body ? selectedPieces(body, selection) : []) {
    const id = element.closest<HTMLElement>("[data-message-id]")?.dataset.messageId ?? "";
    drawn.set(id, [...(drawn.get(id) ?? []), selectableTextOf(element).slice(start, end)]);
  }
  const messages = await messagesBetween(app, first, last);
  const texts = messages.flatMap((message) => {
    const shown = drawn.get(message.id);
    if (shown) return shown;
    const text = textOf(message);
    return text.slice(message.id === first.id ? first.offset : 0, message.id === last.id ? last.offset : undefined);
  });
  return texts.filter(Boolean).join("\n");
}

type Place = Pick<Message, "id" | "created_at">;

async function messagesBetween(app: AppRuntime, first: Place, last: Place): Promise<Message[]> {
  const { conversationId, messages } = app.slice(openConversation).get().openWindow;
  const held = messages.filter((each) => compareMessages(each, first) >= 0 && compareMessages(each, last) <= 0);
  if (held.some(({ id }) => id === first.id) && held.some(({ id }) => id === last.id)) return held;
  const stored = await withStoredHistory(app, (history, account) =>
    Array.fromAsync(
      history.visitRange(account, conversationId, [first.created_at, first.id], [last.created_at, last.id]),
    ),
  );
  return sortUniqueMessages([...(stored ?? []).flat(), ...held]);
}

/** All of it at once: a row may draw a long text a little later. */
function textOf(message: Message): string {
  const element = document.createElement("div");
  const root = createRoot(element);
  const mentions = message.mentions ?? undefined;
  flushSync(() => root.render(renderMarkdown({ value: messageText(message), mentions })));
  const text = selectableTextOf(element);
  root.unmount();
  return text;
}
