import { renderToStaticMarkup } from "react-dom/server";
import { afterEach, describe, expect, test, vi } from "vitest";
import { markdownPlainText } from "../../core/messageText/plainTextRules.ts";
import { message } from "../../conversations/testing/sampleRecords.ts";
import { quoteSourceMessageIds } from "../../core/messageText/citations.ts";
import { AWKWARD_TEXTS } from "./awkwardTexts.ts";
import { MessageMarkdownCache, renderMarkdown, type MarkdownSource } from "./messageMarkdown.ts";
import { normalizeMessageMarkdown } from "./prepareMarkdown.ts";

/** The markup, with only the attributes that say where an element leads. */
function html(value: string, source: Partial<MarkdownSource> = {}): string {
  const markup = renderToStaticMarkup(renderMarkdown({ value, ...source }));
  return markup.replace(/<\/?(?:span|wbr)[^>]*>| (?!href|data-mention|data-citation)[\w-]+="[^"]*"/g, "");
}

afterEach(() => vi.useRealTimers());

const anna = (start: number, end: number) => ({ user_id: "u1", start, end, label: "Анна" });
const ANNA = '<button data-mention-user="u1">@Анна</button>';

test.each([
  ["+ плюс", "+ плюс"],
  ["• раз\n🔹 два", "<ul><li><p>раз</p></li><li><p>два</p></li></ul>"],
  ["1.\n\n**Шаг**", "<ol><li><p><strong>Шаг</strong></p></li></ol>"],
  ["до\n<!-- velmo-cite:m1 -->\nпосле", "до\nпосле"],
  ["<img src=x onerror=alert(1)>", "&lt;img src=x onerror=alert(1)&gt;"],
  ["<div>а</div>\n\nб <i>в", "<p>&lt;div&gt;а&lt;/div&gt;</p>б &lt;i&gt;в"],
  ["[а](javascript:alert(1)) [б](mailto:a@b.ru)", 'а <a href="mailto:a@b.ru">б</a>'],
  ["![схема](https://example.org/a.png)", '<a href="https://example.org/a.png">схема</a>'],
  ["(velmo://chat/c1/messages/m1).", '(<a href="velmo://chat/c1/messages/m1">velmo://chat/c1/messages/m1</a>).'],
  ["Код в ``` кавычках\n• раз", "<p>Код в ``` кавычках</p><ul><li><p>раз</p></li></ul>"],
  ["[важно]: завтра", "[важно]: завтра"],
  ["- [срок]: завтра\n\nэто [срок]", "<ul><li><p>[срок]: завтра</p></li></ul>это [срок]"],
  ["[тут][а]\n\n[а]: https://a.ru", '<p><a href="https://a.ru">тут</a></p>'],
  ["а*б*в", "а<em>б</em>в"],
  ["а:  \n  б  \n   **в**  \n&#x20;   \\- г", "а:<br/>  б<br/>   <strong>в</strong><br/>    - г"],
  ["`velmo://chat/c1/messages/m1`", "<code>velmo://chat/c1/messages/m1</code>"],
])("%j", (value, expected) => {
  expect(html(value)).toBe(expected);
});

test.each([
  ["quotes", `${">".repeat(12_000)}а`],
  ["lists", `${"- ".repeat(2000)}а`],
  ["formats", `${"*".repeat(400)}а${"*".repeat(400)}`],
  ["brackets", `${"![".repeat(10_000)}а${"](б)".repeat(10_000)}`],
])("endlessly nested %s are shown as they were written", (_, value) => {
  expect(html(value).replaceAll("&gt;", ">")).toBe(value);
});

test.each(Object.entries(AWKWARD_TEXTS))("100 kB of %s take a moment", (_, body) => {
  const sent = message(2, { body });
  // The processor's time, which a busy machine does not stretch.
  const before = process.cpuUsage();
  html(body, { citationSourceIds: quoteSourceMessageIds(sent, [message(1, { body }), sent]), mentions: [anna(9, 14)] });
  expect(markdownPlainText(body).length).toBeLessThanOrEqual(1000);
  expect(process.cpuUsage(before).user / 1000).toBeLessThan(2000);
});

test("a long text of the usual kind is formatted, and one that is too costly loses its escapes", () => {
  const section = `## Итоги\n\n${"Выдано **412** карт, см. `отчёт`. ".repeat(8)}\n\n- раз\n- два\n\n`;
  expect(html(section.repeat(100)).match(/<ul>/g)).toHaveLength(100);
  expect(html(`**Лог**\n\`\`\`\n${"12:00:01 запрос принят\n".repeat(4000)}\`\`\``)).toContain("<strong>Лог</strong>");
  expect(html("C:\\\\a\\_b  \n".repeat(10_000))).toBe("C:\\a_b\n".repeat(10_000));
});

test("a text that changes its direction at every letter is cut into blocks, and loses nothing", () => {
  const blocks = html(`**${"aב1".repeat(30_000)}**`).split(/<\/?div>/);
  expect(Math.max(...blocks.map(({ length }) => length))).toBeLessThan(2000);
  expect(blocks.join("")).toHaveLength(90_004);
});

test("of many long texts only the first are drawn in one task", () => {
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  const cache = new MessageMarkdownCache();
  const drawn = (id: string) => renderToStaticMarkup(cache.render(id, { value: "я".repeat(110_000) })).length > 110_000;
  expect([drawn("m1"), drawn("m2")]).toEqual([true, false]);
  vi.runAllTimers();
  expect(drawn("m2")).toBe(true);
});

test.each([
  ["```mermaid\npie\n```", true],
  ["Код в ``` кавычках\n~~~Mermaid\npie\n~~~", true],
  ["```mermaid\npie", false],
])("only a closed fence is a diagram: %j", (value, isDiagram) => {
  expect(renderToStaticMarkup(renderMarkdown({ value })).includes("diagramBlock")).toBe(isDiagram);
});

test("repairs leave code alone, and separate only the first of two headlines", () => {
  expect(html("```\n• x\n1.\n\n\ny")).toContain("<code>• x\n1.\n\n\ny</code>");
  expect(normalizeMessageMarkdown("Итог\n📰 **А**\n📰 **Б**").text).toBe("Итог\n\n📰 **А**\n📰 **Б**");
});

test.each([
  ["offsets in code points", "😀😀 @Анна", [anna(3, 8)], `😀😀 ${ANNA}`],
  ["offsets from before a change", "вставка, @Анна", [anna(0, 5)], `вставка, ${ANNA}`],
  ["an end beyond the body", "@Анна", [anna(0, 9)], "@Анна"],
  ["an overlap", "@Анна", [anna(0, 5), anna(0, 3)], ANNA],
  ["an exclamation mark before it", "Ау!@Анна", [anna(3, 8)], `Ау!${ANNA}`],
  ["a place in code", "`@Анна`", [anna(1, 6)], "<code>@Анна</code>"],
])("a mention with %s", (_, value, mentions, expected) => {
  expect(html(value, { mentions })).toBe(expected);
});

describe("quotes", () => {
  test("each leads to its own source, also after a nested and an empty one", () => {
    const markup = html("> раз\n> > внутри\n\n>\n\n> два\n\n> три", { citationSourceIds: ["m1", "m2"] });
    const quotes = markup.match(/<blockquote[^>]*>/g)?.map((tag) => /"(.*)"/.exec(tag)?.[1] ?? "-");
    expect(quotes).toEqual(["m1", "-", "-", "m2", "-"]);
  });

  test.each([
    ["> [↩](velmo-message:%zz) что угодно", ["%zz"]],
    ["<!-- velmo-cite:m7 -->\nтекст\n> что угодно", ["m7"]],
    ["> План  \n> готов", ["m2"]],
    ["> ан\n\n> другое", ["", ""]],
    ["```\n> план\n```", []],
  ])("the sources of %j", (body, expected) => {
    const plan = (number: number) => message(number, { body: "план\nготов" });
    const quoting = message(4, { body });
    expect(
      quoteSourceMessageIds(quoting, [plan(1), plan(2), { ...plan(3), deleted_for_all: true }, quoting, plan(5)]),
    ).toEqual(expected);
  });
});

test("a message is parsed again only when its text or mentions change", () => {
  const cache = new MessageMarkdownCache();
  const first = cache.render("m1", { value: "@Анна", mentions: [anna(0, 5)] });
  expect(cache.render("m1", { value: "@Анна", mentions: [{ ...anna(0, 5), read_at: "now" }] })).toBe(first);
  expect(cache.render("m1", { value: "@Анна", mentions: [{ ...anna(0, 5), user_id: "u2" }] })).not.toBe(first);
});
