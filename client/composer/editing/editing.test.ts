import { $getRoot } from "lexical";
import { describe, expect, test } from "vitest";
import { findMentionQuery, insertMention } from "../mentions/mentionQuery.ts";
import { rangeSelection } from "../nodes/blocks.ts";
import { selectText, testEditor } from "../testEditor.ts";
import { applyComposerFormat, formatStateOf } from "./applyComposerFormat.ts";
import { exitQuoteWithParagraph, newListItemOnEnter, quoteLineOnSpace } from "./blockRules.ts";
import type { ComposerFormat } from "./composerFormats.ts";
import { insertMarkdownAtSelection } from "./insertMarkdownAtSelection.ts";
import { insertPlainText } from "./insertPlainText.ts";

/** Selects, acts step by step, and gives the Markdown. */
function edited(body: string, from: string, to: string, ...steps: (() => unknown)[]): string {
  const editor = testEditor(body);
  for (const step of [() => selectText(from, to), ...steps]) editor.update(() => void step());
  return editor.snapshot().body;
}

/** Shows where the caret was left. */
const typeX = () => insertPlainText("X");

describe("formats", () => {
  test.each<[ComposerFormat, string, string, string, string]>([
    ["bold", "**раз** два три", "раз", "два", "**раз два** три"],
    ["bold", "**раз два** три", "раз", "два", "раз два три"],
    ["code", "а **раз** [два](https://a.ru) б", "раз", "два", "а `раз два` б"],
    ["code", "**раз**\n\nдва три", "раз", "два", "```\nраз\nдва\n```\n\n три"],
    ["code", "```\nраз\nдва\n```", "", "раз", "раз  \nдва"],
    ["quote", "раз  \nдва  \nтри", "два", "два", "раз\n\n> два\n\nтри"],
    ["quote", "> раз", "", "раз", "раз"],
    ["quote", "1. раз\n2. два\n3. три", "два", "два", "1. раз\n\n> два\n\n3. три"],
    ["quote", "[раздва](https://a.ru)три", "два", "три", "[раз](https://a.ru)\n\n> [два](https://a.ru)три"],
  ])("%s on %j", (format, body, from, to, expected) => {
    expect(edited(body, from, to, () => applyComposerFormat(format))).toBe(expected);
  });

  test("a partly italic selection is mixed, and a neighbour that is only touched does not count", () => {
    const editor = testEditor("*раз* два");
    const italicOf = (from: string, to: string) => {
      editor.update(() => selectText(from, to));
      return editor.read(() => formatStateOf(rangeSelection() ?? expect.unreachable(), "italic"));
    };
    expect([italicOf("раз", "два"), italicOf("раз", "раз"), italicOf(" два", " два")]).toEqual(["mixed", true, false]);
  });
});

describe("block rules", () => {
  test.each<[string, string, () => boolean, string]>([
    ["раз  \n\\>два  \nтри", ">", quoteLineOnSpace, "раз\n\n> Xдва\n\nтри"],
    ["раз  \n\\>", ">", quoteLineOnSpace, "раз\n\n> X"],
    ["раз >", ">", quoteLineOnSpace, "раз >X"],
    ["`>`", ">", quoteLineOnSpace, "`>`X"],
    ["- раздва", "раз", newListItemOnEnter, "- раз\n- Xдва"],
    ["> раз два", "раз", () => exitQuoteWithParagraph(false), "> раз два\n\nX"],
  ])("%j", (body, caretAfter, rule, expected) => {
    expect(edited(body, "", caretAfter, rule, typeX)).toBe(expected);
  });

  test("a new line in an empty item ends the list", () => {
    expect(edited("- раз", "", "раз", newListItemOnEnter, newListItemOnEnter, typeX)).toBe("- раз\n\nX");
  });
});

test.each([
  ["раздва", "**а**", "раз**а**Xдва"],
  ["раздва", "- а\n- б", "раз\n\n- а\n- бX\n\nдва"],
  ["раз", "# а", "раз\n\n# аX"],
  ["- раз\n- два", "- а\n- б", "- раз\n- а\n- бX\n- два"],
  ["- раз\n- два", "а\n\nб", "- раза  \n  бX\n- два"],
  ["```\nраз\n```", "**а**", "```\nраз**а**X\n```"],
])("inserting into %j the Markdown %j", (body, markdown, expected) => {
  expect(
    edited(
      body,
      "",
      "раз",
      () => insertMarkdownAtSelection(markdown),
      () => rangeSelection()?.insertText("X"),
    ),
  ).toBe(expected);
});

test("a paste of thousands of lines takes few nodes, and is written like a short one", () => {
  const editor = testEditor("раз");
  editor.update(() => selectText("", "раз"));
  editor.update(() => insertPlainText("\n- а\tб\r\n\r\nв".repeat(3000)));
  expect(editor.read(() => $getRoot().getAllTextNodes().length)).toBeLessThan(100);
  expect(editor.snapshot().body === `раз${"  \n\\- а\tб\n\nв".repeat(3000)}`).toBe(true);
});

describe("mentions", () => {
  test.each([
    ["@", "@", ""],
    ["раз  \n@Ол дальше", "@Ол", "Ол"],
    ["@а **@О**ля", "ля", "Оля"],
    ["почта@", "@", undefined],
    ["@а@б", "@а@б", undefined],
    ["```\n@Ол\n```", "@Ол", undefined],
  ])("the query in %j", (body, caretAfter, query) => {
    const editor = testEditor(body);
    editor.update(() => selectText("", caretAfter));
    expect(editor.read(() => findMentionQuery()?.query)).toBe(query);
  });

  test("a chosen member replaces the query, and is no query itself", () => {
    const editor = testEditor("раз  \n@Ол!");
    editor.update(() => selectText("", "@Ол"));
    editor.update(() => insertMention({ user_id: "u1", label: "Оля" }));
    editor.update(typeX);
    expect(editor.snapshot()).toEqual({
      body: "раз  \n@Оля X!",
      mentions: [{ user_id: "u1", label: "Оля", start: 6, end: 10 }],
    });
    editor.update(() => selectText("", "@Оля"));
    expect(editor.read(findMentionQuery)).toBeNull();
  });
});
