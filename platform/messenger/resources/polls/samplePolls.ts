/*
 * Adds prepared polls, with their votes, to a chat of the sample organisation. Each draft passes
 * through newPollContent, so it must meet the same limits as a poll that arrives in a request.
 * Ballots are cast before the message is stored, so no conversation ever holds the poll without
 * its votes.
 */
import type { JsonRecord } from "../../../../client/records/json.ts";
import { seatIn } from "../../chats/membership.ts";
import { storeMessage } from "../../chats/posting.ts";
import { RequestBody } from "../../http/requestBody.ts";
import type { Organisation } from "../../organisation.ts";
import { PEOPLE, type PersonKey } from "../../sample/facts.ts";
import { castBallot, newPollContent } from "./storedPoll.ts";

interface SamplePoll {
  author: PersonKey;
  /**
   * Uses the field names that newPollContent reads from a request.
   */
  draft: JsonRecord;
  /** Who chose each option. */
  voters: PersonKey[][];
}

const SPACING_MS = 9 * 60_000;

const POLLS: SamplePoll[] = [
  {
    author: "marina",
    draft: {
      question: "Что обсудим на встрече?",
      options: ["Цифры пилота", "Отзывы клиентов", "План рекламы"],
      multiple_answers: true,
    },
    voters: [["pavel", "marina", "aliya", "ilya"], ["pavel", "anna", "olga"], ["olga"]],
  },
  {
    author: "aliya",
    draft: {
      question: "Разминка: какой город выдал больше всех карт?",
      options: ["Тюмень", "Казань", "Псков"],
      anonymous: true,
      quiz: true,
      correct_option_index: 1,
      explanation: "В Казани за неделю выдали 412 карт, в Тюмени — 388.",
    },
    voters: [["ilya", "olga"], ["marina", "anna"], []],
  },
];

/** Continues a chat of the sample with a poll and a quiz, which everyone there has read. */
export function addSamplePolls(organisation: Organisation, conversationId: string): void {
  for (const { author, draft, voters } of POLLS) {
    const seat = seatIn(organisation, conversationId, PEOPLE[author].id);
    const { body, poll } = newPollContent(seat, new RequestBody(draft));
    // One ballot per person, because a second would replace the first. Pavel stands under the
    // first two options, so his single ballot carries both ids.
    for (const who of new Set(voters.flat())) {
      const optionIds = poll.options.filter((_, index) => voters[index]?.includes(who)).map(({ id }) => id);
      castBallot(poll, PEOPLE[who].id, optionIds);
    }
    // Nine minutes after the latest post, which keeps the polls at the end of the chat.
    const createdAt = seat.conversation.lastPostedAt + SPACING_MS;
    storeMessage(organisation, seat, { body, poll, createdAt });
    for (const member of seat.conversation.members.values()) member.readAt = createdAt;
  }
}
