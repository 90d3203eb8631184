/*
 * Answers chat messages as the sample assistant. A posted message is tested for whether it is
 * meant for her; if so, a short wait follows, the question is marked read, and a script gives the
 * plan. A plan with a topic is handed to the research runs, any other is written to an answer
 * stream part by part and then posted.
 */
import { isGroup, canSend, type Seat } from "../../chats/membership.ts";
import { markRead } from "../../chats/reading.ts";
import { markMentionsRead } from "../../chats/unread.ts";
import type { Messenger } from "../../messenger.ts";
import type { StoredMessage } from "../../organisation.ts";
import { PEOPLE } from "../../sample/facts.ts";
import { openAnswerStream, pause } from "./answerStream.ts";
import { researchRuns } from "./researchRuns.ts";
import { scriptedAnswer } from "./scriptedAnswer.ts";
import { toolConnections } from "./toolConnections.ts";

const STEP_MS = 600;

/** The sample assistant answers in her direct chats, and in groups when she is mentioned or answered. */
export function assistants(messenger: Messenger): void {
  const { organisation, settings } = messenger;
  const tools = toolConnections(messenger);
  const startResearch = researchRuns(messenger);
  /** The latest request of each person in each chat: several in a row get one answer. */
  const latest = new Map<string, StoredMessage>();

  async function answer(seat: Seat, question: StoredMessage): Promise<void> {
    const key = `${question.conversationId} ${question.senderId}`;
    latest.set(key, question);
    await pause(messenger, 300);
    // During the pause the same person may have posted again, which replaces the entry in latest,
    // or deleted the question. Of three quick messages the last alone gets past this line.
    if (latest.get(key) !== question || question.deleted || messenger.closing.aborted) return;
    markRead(messenger, seat, question.createdAt);
    markMentionsRead(seat, [question], Date.now());

    const replyToId = isGroup(seat.conversation) ? question.id : undefined;
    const plan = scriptedAnswer(organisation, question, tools);
    if ("topic" in plan) return startResearch(seat, { ...plan, askerId: question.senderId, replyToId });
    const stream = openAnswerStream(messenger, seat, replyToId);
    await pause(messenger, 500);
    if (plan.thinking) await stream.write("thinking", plan.thinking);
    for (const text of plan.steps ?? []) {
      stream.add({ type: "status", text });
      await pause(messenger, STEP_MS);
    }
    if (plan.card) stream.add({ type: "tool_card", data: plan.card });
    await stream.write("text", plan.text);
    stream.complete();
  }

  messenger.happenings.on("posted", (conversation, message) => {
    const { id } = PEOPLE.vera;
    const member = conversation.members.get(id);
    // Virtual senders get no answer, so assistants cannot keep one another talking.
    if (!settings.answers || !member || organisation.users.get(message.senderId)?.isVirtual) return;
    const isAddressed =
      !isGroup(conversation) ||
      message.mentions.some(({ userId }) => userId === id) ||
      organisation.messages.get(message.replyToId ?? "")?.senderId === id;
    const seat = { conversation, member };
    if (!isAddressed || !canSend(seat)) return;
    // Not awaited, so the handler returns before the answer is written; without the catch a
    // failure would be an unhandled rejection.
    answer(seat, message).catch((error: unknown) => console.error("The assistant could not answer", error));
  });
}
