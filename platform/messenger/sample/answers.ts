import { randomUUID } from "node:crypto";
import { setTimeout as sleep } from "node:timers/promises";
import type { MessageStream } from "../../../client/records/message.ts";
import { currentAvailability } from "../accounts/availability.ts";
import { userById } from "../accounts/users.ts";
import { announceTyping, audience } from "../chats/announcements.ts";
import { canSend, isGroup, type Seat } from "../chats/membership.ts";
import { postMessage } from "../chats/posting.ts";
import { markRead } from "../chats/reading.ts";
import { markMentionsRead } from "../chats/unread.ts";
import type { Messenger } from "../messenger.ts";
import type { Member, StoredMessage } from "../organisation.ts";
import { timeText } from "../timeText.ts";
import { PEOPLE } from "./facts.ts";
import { answerText } from "./voices.ts";

const MADE_UP_IDS = new Set(Object.values(PEOPLE).map(({ id }) => id));

/** Made-up people answer in their direct chats, and in groups when they are mentioned. */
export function answers(messenger: Messenger): void {
  const { organisation, realtime, settings } = messenger;
  /** The latest message that each is about to answer: several in a row get one answer. */
  const questions = new Map<Member, StoredMessage>();
  const givenIds = new Set<string>();

  const pause = (milliseconds: number) => sleep(milliseconds * settings.answerPace, undefined, { ref: false });

  /** Nobody is spoken for while they are really here. */
  const isPlayed = ({ conversation, member: { user } }: Seat) =>
    settings.answers &&
    !messenger.closing.aborted &&
    MADE_UP_IDS.has(user.id) &&
    conversation.members.has(user.id) &&
    realtime.socketCount(user.id) === 0 &&
    currentAvailability(user).kind === "available";

  async function answer(seat: Seat, question: StoredMessage): Promise<void> {
    const { conversation, member } = seat;
    const isStillDue = () => isPlayed(seat) && questions.get(member) === question && !question.deleted;
    await pause(member.user.isVirtual ? 300 : 900);
    if (!isStillDue()) return;
    markRead(messenger, seat, question.createdAt);
    markMentionsRead(seat, [question], Date.now());

    const id = randomUUID();
    const body = answerText(member.user, userById(organisation, question.senderId), question.body, givenIds.size);
    if (member.user.isVirtual) {
      await stream(seat, id, body);
    } else {
      await type(seat, body);
      if (!isStillDue()) return;
    }
    if (messenger.closing.aborted) return;
    givenIds.add(id);
    postMessage(messenger, seat, { id, body, replyToId: isGroup(conversation) ? question.id : undefined });
  }

  async function type(seat: Seat, body: string): Promise<void> {
    await pause(400);
    announceTyping(messenger, seat, true);
    await pause(Math.min(1000 + body.length * 25, 3000));
    announceTyping(messenger, seat, false);
  }

  /** The assistant's answer grows word by word; the last event names the message that replaces it. */
  async function stream({ conversation, member }: Seat, messageId: string, body: string): Promise<void> {
    const record: MessageStream = {
      conversation_id: conversation.id,
      stream_id: randomUUID(),
      sender_user_id: member.user.id,
      created_at: timeText(Math.max(Date.now(), conversation.lastPostedAt + 1)),
      state: "streaming",
    };
    const send = (stage: string, text: string, more?: Partial<MessageStream>) => {
      const payload = { ...record, accumulated_content: text, parts: [{ type: "text", text }], ...more };
      const event = { type: `message.stream.${stage}`, conversation_id: conversation.id, payload };
      for (const seat of audience(messenger, conversation)) realtime.publish(seat.member.user.id, event);
    };
    send("started", "");
    await pause(500);
    for (const words of body.matchAll(/(\S+\s*){1,3}/g)) {
      send("delta", body.slice(0, words.index + words[0].length));
      await pause(90);
    }
    send("completed", body, { state: "completed", final_message_id: messageId });
  }

  messenger.happenings.on("posted", (conversation, message) => {
    if (givenIds.has(message.id)) return;
    for (const member of conversation.members.values()) {
      const seat = { conversation, member };
      const addressed = !isGroup(conversation) || message.mentions.some(({ userId }) => userId === member.user.id);
      if (!addressed || member.user.id === message.senderId || !isPlayed(seat) || !canSend(seat)) continue;
      questions.set(member, message);
      answer(seat, message).catch((error: unknown) => console.error("A made-up person could not answer", error));
    }
  });
}
