import { CONTENT_NAMES } from "../../../core/messageText/messagePreviewRules.ts";
import { TypingDots } from "../../../look/status/TypingDots.tsx";
import type { ContentProps, MessageContent } from "../messageContent.ts";

/** An answer that has not begun, a message whose record came without its content, or a kind of a later version. */
export const nothingElse: MessageContent = { place: "body", shows: () => true, View: NothingElse };

function NothingElse({ message: { content_kind: kind, delivery_status } }: ContentProps) {
  if (delivery_status === "pending" && kind === "message") return <TypingDots />;
  const known = kind === "message" ? "Пустое сообщение" : CONTENT_NAMES[kind];
  const name = known ?? "Это сообщение нельзя показать в этой версии";
  return <p className="bubbleNote">{name}</p>;
}
