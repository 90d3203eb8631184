/** As typed. It is also what the server is sent. */
export interface PollDraft {
  readonly question: string;
  readonly options: readonly string[];
  readonly anonymous: boolean;
  readonly multiple_answers: boolean;
  readonly quiz: boolean;
  readonly correct_option_index?: number;
  readonly explanation?: string;
}

export interface PollProblem {
  readonly field: "question" | "options" | "explanation" | "correctOption";
  readonly text: string;
}

export const POLL_LIMITS = { question: 300, option: 100, explanation: 200, fewestOptions: 2, mostOptions: 10 };

export function emptyPollDraft(): PollDraft {
  return { question: "", options: ["", ""], anonymous: true, multiple_answers: false, quiz: false };
}

/** In code points, as the server counts. */
export function lengthOf(text = ""): number {
  return [...text].length;
}

export function isBadQuestion(question: string): boolean {
  return !question.trim() || lengthOf(question.trim()) > POLL_LIMITS.question;
}

export function isBadOption(option: string): boolean {
  return !option.trim() || lengthOf(option.trim()) > POLL_LIMITS.option;
}

export function isBadExplanation(explanation = ""): boolean {
  return lengthOf(explanation.trim()) > POLL_LIMITS.explanation;
}

/** The first thing that keeps the draft from being sent. */
export function validatePollDraft(draft: PollDraft): PollProblem | undefined {
  const { options } = draft;
  if (isBadQuestion(draft.question)) return { field: "question", text: "Введите вопрос до 300 символов." };
  const isBadCount = options.length < POLL_LIMITS.fewestOptions || options.length > POLL_LIMITS.mostOptions;
  if (isBadCount || options.some(isBadOption)) {
    return { field: "options", text: "Добавьте от 2 до 10 ответов, каждый до 100 символов." };
  }
  if (isBadExplanation(draft.explanation)) {
    return { field: "explanation", text: "Пояснение должно содержать не более 200 символов." };
  }
  if (draft.quiz && (draft.multiple_answers || options[draft.correct_option_index ?? -1] === undefined)) {
    return { field: "correctOption", text: "Выберите один правильный ответ." };
  }
  return undefined;
}

export function withMode(draft: PollDraft, quiz: boolean): PollDraft {
  if (draft.quiz === quiz) return draft;
  return { ...draft, quiz, multiple_answers: false, correct_option_index: undefined, explanation: "" };
}

/** The mark of the correct answer stays with its answer. */
export function withoutOption(draft: PollDraft, index: number): PollDraft {
  const correct = draft.correct_option_index ?? index;
  return {
    ...draft,
    options: draft.options.toSpliced(index, 1),
    correct_option_index: correct === index ? undefined : correct - Number(correct > index),
  };
}

/** Enter behind the last answer opens one more, and nobody has to clear it away. */
export function withoutBlankEnd(draft: PollDraft): PollDraft {
  const written = draft.options.findLastIndex((option) => option.trim()) + 1;
  return { ...draft, options: draft.options.slice(0, Math.max(written, POLL_LIMITS.fewestOptions)) };
}
