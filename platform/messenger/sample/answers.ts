import { randomUUID } from "node:crypto";
import { setTimeout as sleep } from "node:timers/promises";
import { userById } from "../accounts/users.ts";
import { announceTyping } from "../chats/announcements.ts";
import { canSend, isGroup, type Seat } from "../chats/membership.ts";
import { postMessage } from "../chats/posting.ts";
import { markRead } from "../chats/reading.ts";
import { markMentionsRead } from "../chats/unread.ts";
import type { Messenger } from "../messenger.ts";
import type { Member, StoredMessage } from "../organisation.ts";
import { isMadeUpAndAway } from "./playedPeople.ts";
import { asksToRing } from "../resources/calls/callingColleague.ts";
import { answerText } from "./voices.ts";

/** Made-up people answer in their direct chats, and in groups when they are mentioned. */
export function answers(messenger: Messenger): void {
  const { organisation, settings } = messenger;
  /** The latest message that each is about to answer: several in a row get one answer. */
  const questions = new Map<Member, StoredMessage>();
  const givenIds = new Set<string>();

  const pause = (milliseconds: number) => sleep(milliseconds * settings.answerPace, undefined, { ref: false });

  const isPlayed = ({ conversation, member: { user } }: Seat) =>
    isMadeUpAndAway(messenger, user) && conversation.members.has(user.id);

  async function answer(seat: Seat, question: StoredMessage): Promise<void> {
    const { conversation, member } = seat;
    const isStillDue = () => isPlayed(seat) && questions.get(member) === question && !question.deleted;
    await pause(900);
    if (!isStillDue()) return;
    markRead(messenger, seat, question.createdAt);
    markMentionsRead(seat, [question], Date.now());

    const id = randomUUID();
    const body = asksToRing(messenger, conversation, question)
      ? "Сейчас наберу"
      : answerText(member.user, userById(organisation, question.senderId), question.body, givenIds.size);
    await type(seat, body);
    if (!isStillDue()) return;
    givenIds.add(id);
    postMessage(messenger, seat, { id, body, replyToId: isGroup(conversation) ? question.id : undefined });
    // "Был(а) в сети" above an answer speaks of that answer.
    if (!member.user.appearsOnline) messenger.realtime.presence.emit("changed", member.user.id);
  }

  async function type(seat: Seat, body: string): Promise<void> {
    await pause(400);
    announceTyping(messenger, seat, true);
    await pause(Math.min(1000 + body.length * 25, 3000));
    announceTyping(messenger, seat, false);
  }

  messenger.happenings.on("posted", (conversation, message) => {
    if (givenIds.has(message.id) || userById(organisation, message.senderId).isVirtual) return;
    for (const member of conversation.members.values()) {
      const seat = { conversation, member };
      const addressed = !isGroup(conversation) || message.mentions.some(({ userId }) => userId === member.user.id);
      if (!addressed || member.user.id === message.senderId || !isPlayed(seat) || !canSend(seat)) continue;
      questions.set(member, message);
      answer(seat, message).catch((error: unknown) => console.error("A made-up person could not answer", error));
    }
  });
}
