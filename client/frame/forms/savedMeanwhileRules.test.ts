import { expect, test } from "vitest";
import { savedMeanwhile } from "./savedMeanwhileRules.ts";

const shown = { title: "Поддержка", minutes: "60", members: ["pavel", "marina"] };

test.each([
  ["nothing", { title: "Помощь" }, { members: ["marina", "pavel"] }, {}],
  ["another field", { title: "Помощь" }, { minutes: "30" }, { minutes: "30" }],
  ["the same field, in the same way", { title: "Помощь " }, { title: "Помощь" }, { title: "Помощь" }],
  ["the same field", { title: "Помощь" }, { title: "Клиенты", minutes: "30" }, null],
])("a colleague has changed %s", (_what, typed, change, news) => {
  expect(savedMeanwhile(shown, typed, { ...shown, ...change })).toEqual(news);
});
