import type { Message } from "../../records/message.ts";
import { type MessageAuthor, pendingCopy, quotedAuthor } from "../messages/optimisticMessages.ts";

export function buildOptimisticForward(
  user: MessageAuthor,
  conversationId: string,
  source: Message,
  clientRequestId: string,
): Message {
  // A forwarded poll travels as its text.
  const isText = source.content_kind === "message" || source.content_kind === "poll";
  return {
    ...pendingCopy(user, conversationId, clientRequestId),
    content_kind: ["voice", "sticker", "gif"].includes(source.content_kind) ? source.content_kind : "message",
    body: isText ? source.body : "",
    attachments: (source.attachments ?? []).map((attachment) => ({ ...attachment })),
    sticker: source.sticker,
    gif: source.gif,
    voice: source.voice,
    forwarded_from_message_id: source.id,
    forward_preview: quotedAuthor(source),
  };
}
