import { expect, test } from "vitest";
import { emptyPollDraft, type PollDraft, validatePollDraft, withoutBlankEnd, withoutOption } from "./pollDraftRules.ts";

const DRAFT = { ...emptyPollDraft(), question: "Когда?", options: ["Пн", "Вт", "Ср"] };

test.each<[Partial<PollDraft>, string | undefined]>([
  [{ question: ` ${"😀".repeat(300)} ` }, undefined],
  [{ question: "  ", options: ["", ""] }, "question"],
  [{ options: ["Пн", "я".repeat(101)] }, "options"],
  [{ quiz: true, explanation: "я".repeat(201) }, "explanation"],
  [{ quiz: true }, "correctOption"],
  [{ quiz: true, correct_option_index: 3 }, "correctOption"],
  [{ quiz: true, correct_option_index: 0 }, undefined],
])("the first bad field of draft %#", (fields, field) => {
  expect(validatePollDraft({ ...DRAFT, ...fields })?.field).toBe(field);
});

test("the mark of the correct answer follows its answer, and goes with it", () => {
  const quiz = { ...DRAFT, quiz: true, correct_option_index: 1 };
  expect([0, 1, 2].map((index) => withoutOption(quiz, index).correct_option_index)).toEqual([0, undefined, 1]);
});

test("empty answers at the end go, down to the two that a poll needs", () => {
  const ends = [
    ["Пн", "Вт", "Ср", " ", ""],
    ["Пн", "", "Ср"],
    ["Пн", "", ""],
  ];
  expect(ends.map((options) => withoutBlankEnd({ ...DRAFT, options }).options)).toEqual([
    ["Пн", "Вт", "Ср"],
    ["Пн", "", "Ср"],
    ["Пн", ""],
  ]);
});
