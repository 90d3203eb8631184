import { randomUUID } from "node:crypto";
import { setTimeout as sleep } from "node:timers/promises";
import type { MessagePart, MessageStream } from "../../../../client/records/message.ts";
import { audience, tell } from "../../chats/announcements.ts";
import type { Seat } from "../../chats/membership.ts";
import { postMessage } from "../../chats/posting.ts";
import type { Messenger } from "../../messenger.ts";
import { timeText } from "../../timeText.ts";

/** An answer while it is being written. Every event carries all of it, so a client may join at any moment. */
export interface AnswerStream {
  readonly messageId: string;
  add(...parts: MessagePart[]): void;
  /** Lets a part grow word by word. */
  write(type: "text" | "thinking", text: string): Promise<void>;
  /** Posts what has been written as a message. */
  complete(): void;
}

const WORDS_MS = 90;

export function pause({ settings }: Messenger, milliseconds: number): Promise<void> {
  return sleep(milliseconds * settings.answerPace, undefined, { ref: false });
}

export function openAnswerStream(messenger: Messenger, seat: Seat, replyToId: string | undefined): AnswerStream {
  const { conversation, member } = seat;
  const messageId = randomUUID();
  const parts: MessagePart[] = [];
  const record = {
    conversation_id: conversation.id,
    stream_id: randomUUID(),
    sender_user_id: member.user.id,
    created_at: timeText(Math.max(Date.now(), conversation.lastPostedAt + 1)),
    // Named from the start: a client that misses the end still knows which message replaces the stream.
    final_message_id: messageId,
  };
  const body = () => parts.map(({ type, text }) => (type === "text" ? text : "")).join("");

  function send(stage: "started" | "delta" | "completed"): void {
    const state = stage === "completed" ? stage : "streaming";
    const payload: MessageStream = { ...record, state, parts, accumulated_content: body() };
    for (const listener of audience(messenger, conversation)) {
      tell(messenger, listener, `message.stream.${stage}`, payload);
    }
  }

  send("started");
  return {
    messageId,
    add(...more) {
      parts.push(...more);
      send("delta");
    },
    async write(type, text) {
      const part = { type, text: "" };
      parts.push(part);
      for (const words of text.matchAll(/(\S+\s*){1,3}/g)) {
        part.text = text.slice(0, words.index + words[0].length);
        send("delta");
        await pause(messenger, WORDS_MS);
      }
    },
    complete() {
      if (messenger.closing.aborted) return;
      send("completed");
      postMessage(messenger, seat, { id: messageId, body: body(), parts, replyToId });
    },
  };
}
