import { TypingDots } from "../../../look/status/TypingDots.tsx";
import type { ContentProps, MessageContent } from "../messageContent.ts";

const KIND_NAMES: Partial<Record<string, string>> = {
  message: "Пустое сообщение",
  voice: "Голосовое сообщение",
  sticker: "Стикер",
  gif: "GIF",
  poll: "Опрос",
};

/** An answer that has not begun, a message whose record came without its content, or a kind of a later version. */
export const nothingElse: MessageContent = { place: "body", shows: () => true, View: NothingElse };

function NothingElse({ message }: ContentProps) {
  if (message.delivery_status === "pending" && message.content_kind === "message") return <TypingDots />;
  const name = KIND_NAMES[message.content_kind] ?? "Это сообщение нельзя показать в этой версии";
  return <p className="bubbleNote">{name}</p>;
}
