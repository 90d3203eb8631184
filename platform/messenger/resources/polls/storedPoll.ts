/*
 * Keeps the rules of a poll: how one is checked and built, shared with another chat, shown to a
 * member and voted on. newPollContent makes the StoredPoll, castBallot changes its ballots, and
 * pollRecord derives what one seat may see and do from the current state. One StoredPoll object
 * serves all the chats it is forwarded to, so votes from them add up in the same ballots.
 */
import { randomUUID } from "node:crypto";
import type { Poll } from "../../../../client/records/poll.ts";
import { canModerate, isGroup, type Seat } from "../../chats/membership.ts";
import { Refusal } from "../../http/replies.ts";
import type { RequestBody } from "../../http/requestBody.ts";
import type { Conversation, StoredPoll } from "../../organisation.ts";

export function allowsPolls(conversation: Conversation): boolean {
  return isGroup(conversation);
}

/** The checked content of a new poll's message. Its text serves search and previews. */
export function newPollContent({ conversation, member }: Seat, draft: RequestBody) {
  requirePolls(conversation);
  const question = draft.text("question").trim();
  const explanation = draft.text("explanation").trim();
  const options = draft.texts("options").map((text) => ({ id: randomUUID(), text: text.trim() }));
  const [quiz, multipleAnswers] = [draft.flag("quiz"), draft.flag("multiple_answers")];
  // An index beyond the options gives undefined, just like a missing one, and the quiz check below
  // refuses both.
  const correct = draft.has("correct_option_index") ? options[draft.number("correct_option_index")] : undefined;
  if (!fits(question, 300)) throw invalid("Введите вопрос до 300 символов.");
  if (options.length < 2 || options.length > 10 || !options.every(({ text }) => fits(text, 100))) {
    throw invalid("Добавьте от 2 до 10 ответов, каждый до 100 символов.");
  }
  if (explanation && !fits(explanation, 200)) throw invalid("Пояснение должно содержать не более 200 символов.");
  // A quiz needs exactly one right answer, hence no multiple choice. For an ordinary poll, a
  // correct index is ignored.
  if (quiz && (multipleAnswers || !correct)) throw invalid("Выберите один правильный ответ.");

  const poll: StoredPoll = {
    id: randomUUID(),
    authorId: member.user.id,
    conversationIds: [conversation.id],
    question,
    options,
    anonymous: draft.flag("anonymous"),
    multipleAnswers,
    quiz: quiz && correct ? { correctOptionId: correct.id, explanation } : undefined,
    closed: false,
    ballots: new Map(),
    revision: 1,
  };
  // Gives the question on the first line and then the numbered options, such as "1. Казань".
  const body = [`📊 ${question}`, ...options.map(({ text }, index) => `${index + 1}. ${text}`)].join("\n");
  return { body, poll };
}

/** A forwarded poll is the same poll. One that names its voters would show them to strangers. */
export function sharePoll({ conversation }: Seat, poll: StoredPoll): StoredPoll {
  requirePolls(conversation);
  if (!poll.anonymous) throw new Refusal(403, "poll_not_anonymous", "Открытый опрос можно переслать только ссылкой.");
  // The id is appended, never put first: pollRecord takes the first one as the original chat,
  // whose moderators may close the poll. Forwarding to the same chat again adds nothing, so its
  // members are not told twice of a change.
  if (!poll.conversationIds.includes(conversation.id)) poll.conversationIds.push(conversation.id);
  return poll;
}

/** A poll as one member sees it. Results show after a vote or the end, and to the author of a quiz at once. */
export function pollRecord(seat: Seat, poll: StoredPoll): Poll {
  const { user } = seat.member;
  const ballot = poll.ballots.get(user.id);
  // A withdrawn vote leaves a ballot with no options. It counts as not voted, so the results of an
  // open poll hide again unless the member is the author of a quiz.
  const hasVoted = Boolean(ballot?.optionIds.length);
  const isAuthor = poll.authorId === user.id;
  const showsResults = hasVoted || poll.closed || (isAuthor && Boolean(poll.quiz));
  // Voters with at least one choice. In a multiple-answer poll the option counts can add up to
  // more than this total.
  const cast = [...poll.ballots.values()].filter(({ optionIds }) => optionIds.length > 0);
  const moderatesOriginal = poll.conversationIds[0] === seat.conversation.id && canModerate(seat);
  return {
    id: poll.id,
    question: poll.question,
    options: poll.options.map((option) => ({
      ...option,
      voter_count: showsResults ? cast.filter(({ optionIds }) => optionIds.includes(option.id)).length : undefined,
    })),
    anonymous: poll.anonymous,
    multiple_answers: poll.multipleAnswers,
    quiz: Boolean(poll.quiz),
    correct_option_id: showsResults ? poll.quiz?.correctOptionId : undefined,
    explanation: (showsResults && poll.quiz?.explanation) || undefined,
    closed: poll.closed,
    can_vote: !poll.closed && !(poll.quiz && (hasVoted || isAuthor)),
    can_close: !poll.closed && (isAuthor || moderatesOriginal),
    results_visible: showsResults,
    total_voters: cast.length,
    selected_option_ids: ballot?.optionIds ?? [],
    ballot_revision: ballot?.revision ?? 0,
    revision: poll.revision,
  };
}

/**
 * Replaces the member's whole ballot and raises both its own revision and the poll's. It checks
 * neither the options nor whether the poll is open, so callers must. An empty choice is stored
 * rather than deleted, so that the ballot revision goes on counting: 1 for a vote, 2 for its
 * withdrawal.
 */
export function castBallot(poll: StoredPoll, userId: string, optionIds: string[], requestId?: string): void {
  poll.ballots.set(userId, { optionIds, requestId, revision: (poll.ballots.get(userId)?.revision ?? 0) + 1 });
  poll.revision += 1;
}

function requirePolls(conversation: Conversation): void {
  if (!allowsPolls(conversation)) throw new Refusal(403, "polls_disabled", "Опросы бывают только в группах и каналах.");
}

/**
 * Spreading the text counts code points, so an emoji of two UTF-16 units takes one place of the
 * limit, not two.
 */
function fits(text: string, limit: number): boolean {
  return text !== "" && [...text].length <= limit;
}

function invalid(message: string): Refusal {
  return new Refusal(400, "invalid_poll", message);
}
