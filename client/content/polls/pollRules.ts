import { countOf } from "../../look/plural.ts";
import type { Poll, PollOption } from "../../records/poll.ts";

export type OptionVerdict = "correct" | "wrong" | undefined;

/** What the server has counted for this user. */
export function ballotOf(poll: Poll): readonly string[] {
  return poll.selected_option_ids ?? [];
}

export function isBallot(poll: Poll, optionIds: readonly string[]): boolean {
  const cast = ballotOf(poll);
  return cast.length === optionIds.length && optionIds.every((id) => cast.includes(id));
}

/** The answer to a quiz is final. */
export function takesVotes(poll: Poll): boolean {
  return Boolean(poll.can_vote) && !poll.closed && !(poll.quiz && ballotOf(poll).length > 0);
}

export function percentOf(count = 0, total = 0): number {
  return total > 0 ? Math.round((100 * count) / total) : 0;
}

export function pollKindLabel({ anonymous, quiz, multiple_answers, closed }: Poll): string {
  const kind = `${anonymous ? "Анонимный" : "Открытый"} ${quiz ? "тест" : "опрос"}`;
  return [kind, multiple_answers && "несколько ответов", closed && "завершён"].filter(Boolean).join(" · ");
}

/** Absent until the server discloses it. */
export function correctOptionId(poll: Poll): string | undefined {
  return poll.quiz && poll.results_visible ? poll.correct_option_id : undefined;
}

export function optionVerdict(poll: Poll, option: PollOption, picked: boolean): OptionVerdict {
  const correctId = correctOptionId(poll);
  if (option.id === correctId) return "correct";
  return correctId && picked ? "wrong" : undefined;
}

export function optionName(poll: Poll, option: PollOption, picked: boolean): string {
  const count = option.voter_count ?? 0;
  const result = `: ${percentOf(count, poll.total_voters)}%, ${countOf(count, ["голос", "голоса", "голосов"])}`;
  const verdict = optionVerdict(poll, option, picked);
  const verdictText = verdict && (verdict === "correct" ? "правильный ответ" : "неверный ответ");
  return [option.text + (poll.results_visible ? result : ""), verdictText, picked && "ваш выбор"]
    .filter(Boolean)
    .join(", ");
}
