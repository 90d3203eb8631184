import type { ThreadViewport } from "../../conversations/history/openConversation.ts";
import type { ThreadHistory } from "../threadInputs.ts";

/** Names a landing at a message; empty for any other. */
export function landingKey({ initialScrollTarget: target }: ThreadHistory): string {
  return target?.kind === "unread" ? `${target.revision}:${target.messageId}` : "";
}

/** The place that the landing leads back to, if it is a way back. */
export function viewportToRestore({ initialScrollTarget: target }: ThreadHistory): ThreadViewport | undefined {
  return target?.messageId === target?.restoreViewport?.messageId ? target?.restoreViewport : undefined;
}

/** The message to land at, or "". On a way back, the next one stands in for a message that is gone. */
export function landingMessageId(history: ThreadHistory): string {
  const viewport = viewportToRestore(history);
  if (!viewport) return history.initialScrollTarget?.messageId ?? "";
  const { messages } = history;
  const found =
    messages.findLast(({ id }) => id === viewport.messageId) ??
    messages.find(({ created_at }) => created_at >= viewport.messageTime);
  return found?.id ?? "";
}
