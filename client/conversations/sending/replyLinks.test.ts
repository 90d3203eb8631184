import { expect, test } from "vitest";
import { insertReplyLinks } from "./replyLinks.ts";

const LINK = "[↩](velmo-message:m1) ";

test.each([
  [
    "the block with the source's text, not the first one",
    "> своё\n\n> раз\\*  \n> два",
    `> своё\n\n> ${LINK}раз\\*  \n> два`,
  ],
  ["the first block, when the quote was changed", "> раз\n\n> иное", `> ${LINK}раз\n\n> иное`],
  ["nothing inside code", "```\n> раз\n```", "```\n> раз\n```"],
])("links %s", (_, body, expected) => {
  expect(insertReplyLinks(body, [{ text: "Раз*\nдва", messageId: "m1" }])).toBe(expected);
});
