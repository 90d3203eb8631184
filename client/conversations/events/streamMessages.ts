import type { GroupMember } from "../../records/conversation.ts";
import type { Message, MessageStream } from "../../records/message.ts";
import { compareMessages } from "../messages/messageOrder.ts";
import { placeOf } from "../ordering.ts";

export function streamRecordToMessage(stream: MessageStream): Message {
  const failed = stream.state === "failed";
  const written = (stream.parts ?? []).map((part) => (part.type === "text" ? (part.text ?? "") : "")).join("");
  return {
    id: streamRowId(stream),
    // The finished answer takes over the row, with what is folded or selected there, and no line moves.
    client_request_id: stream.final_message_id,
    conversation_id: stream.conversation_id,
    sender_id: stream.sender_user_id,
    sender_is_virtual: true,
    sender_virtual_badge: "virtual",
    content_kind: "message",
    body: written.trim() || stream.accumulated_content?.trim() || (failed ? "Ответ не был завершен." : ""),
    parts: stream.parts,
    created_at: stream.created_at,
    delivery_status: failed ? "failed" : "pending",
  };
}

export function streamRowId({ stream_id }: MessageStream): string {
  return `stream:${stream_id}`;
}

/** The messages with the answers still being written among them; the same list when there are none. */
export function mergeStreamMessages(
  streams: readonly MessageStream[] | undefined,
  messages: readonly Message[],
  members?: ReadonlyMap<string, GroupMember>,
): readonly Message[] {
  const live = streams?.filter((stream) => stream.state !== "cancelled" && !hasArrived(stream, messages));
  if (!live?.length) return messages;
  const merged = messages.slice();
  for (const stream of live) {
    // Its record doesn't name the author.
    const earlier = messages.findLast(({ sender_id }) => sender_id === stream.sender_user_id);
    const member = members?.get(stream.sender_user_id);
    const message: Message = {
      ...streamRecordToMessage(stream),
      sender_label: earlier?.sender_label ?? member?.display_name,
      sender_avatar_url: earlier?.sender_avatar_url ?? member?.avatar_url,
    };
    merged.splice(placeOf(merged, message, compareMessages), 0, message);
  }
  return merged;
}

export function hasArrived({ final_message_id: finalId }: MessageStream, messages: readonly Message[]): boolean {
  return Boolean(finalId && messages.findLast((message) => message.id === finalId));
}
