import { $createLinkNode } from "@lexical/link";
import { $createListItemNode, $createListNode } from "@lexical/list";
import {
  $createLineBreakNode,
  $createParagraphNode,
  $createTextNode,
  $generateNodesFromRawText,
  $getRoot,
  type LexicalNode,
  type TextFormatType,
  type TextNode,
} from "lexical";
import { describe, expect, test } from "vitest";
import { markdownPlainText } from "../../core/messageText/plainTextRules.ts";
import { descendants, readMarkdown } from "../../core/messageText/readMarkdown.ts";
import { AWKWARD_TEXTS } from "../../content/markdown/awkwardTexts.ts";
import { applyMentionLinks } from "../../content/markdown/mentionLinks.ts";
import { createMentionNode } from "../nodes/MentionNode.ts";
import { createTaskMarkerNode } from "../nodes/TaskMarkerNode.ts";
import { rangeSelection } from "../nodes/blocks.ts";
import { selectText, testEditor } from "../testEditor.ts";

const formatted = (node: TextNode, ...formats: TextFormatType[]) =>
  formats.reduce((all, one) => all.toggleFormat(one), node);
const text = (value: string, ...formats: TextFormatType[]) => formatted($createTextNode(value), ...formats);
const paragraph = (...nodes: LexicalNode[]) => $createParagraphNode().append(...nodes);
const link = (url: string, node = text(url)) => $createLinkNode(url).append(node);
const item = (...nodes: LexicalNode[]) => $createListItemNode().append(...nodes);
const bullets = (...items: LexicalNode[]) => $createListNode("bullet").append(...items);
const br = $createLineBreakNode;
const plainTextOf = (editor: ReturnType<typeof testEditor>) => editor.read(() => $getRoot().getTextContent());

describe("writing", () => {
  test.each<[string, () => LexicalNode[]]>([
    [
      "a  \nb\n\nc",
      () => [paragraph(br(), text("a"), br(), text("b"), br(), br(), br(), text("c"), br()), paragraph()],
    ],
    ["a **b** c", () => [paragraph(text("a"), text(" b ", "bold"), text("c"))]],
    ["a b", () => [paragraph(text("a"), text(" ", "bold", "italic"), text("b"))]],
    ["***a*** **`b`**", () => [paragraph(text("a", "italic", "bold"), text(" "), text("b", "code", "bold"))]],
    ["<https://a.ru/x_(y)>", () => [paragraph(link("https://a.ru/x_(y)"))]],
    [
      "на **a_b@c.ru**. Да",
      () => [paragraph(text("на "), link("mailto:a_b@c.ru", text("a_b@c.ru", "bold")), text(". Да"))],
    ],
    ["- \\[x]", () => [bullets(item(createTaskMarkerNode(true).setTextContent("[x]")))]],
    ["- a\n  - b\n- c", () => [bullets(item(text("a")), item(bullets(item(text("b")))), item(text("c")))]],
  ])("%j", (body, blocks) => {
    expect(testEditor(blocks).snapshot().body).toBe(body);
  });

  test.each([
    "см. https://ya.ru/a_b?x=*1*&y=~2 и www.ya.ru",
    "+ согласен",
    "пишите на ivan._petrov_@mail.ru",
    "  два пробела и ещё один ",
  ])("sends %j as it was typed", (typed) => {
    expect(testEditor(() => [paragraph(text(typed))]).snapshot().body).toBe(typed);
  });

  test.each(["Да, в 10:30 (или позже) — «ок»?! ", "1. Раз", "- да", "а *б* в_", "ж.www.ya.ru", "new.txt", "да\nнет"])(
    "the line %j is written the same alone and before another",
    (typed) => {
      const alone = testEditor(() => [paragraph(text(typed))]).snapshot().body;
      expect(testEditor(() => [paragraph(text(typed)), paragraph(text("я"))]).snapshot().body).toBe(`${alone}\n\nя`);
    },
  );

  const YA = "https://ya.ru/a";
  test.each<[string, () => LexicalNode[], string?]>([
    ["an angle bracket", () => [text(`${YA}<b`)]],
    ["quotation marks", () => [text(`«${YA}», "${YA}","б"`)]],
    ["the end of bold", () => [text(YA, "bold"), text("б")]],
    ["struck text around it", () => [text("а"), text(YA, "strikethrough"), text("б")]],
    ["italic", () => [text(YA), text("б", "italic")]],
    ["code", () => [text(`Ау!${YA}`), text("б", "code")]],
    ["a mention", () => [text(YA), createMentionNode("u1", "Оля")]],
    ["signs that could pair up", () => [text(`*${YA}* и ${YA}_`)]],
    ["a letter before it", () => [text("яwww.ya.ru/*a*b")], "http://www.ya.ru/*a*b"],
  ])("an address that touches %s arrives as it was seen", (_, nodes, address = YA) => {
    const typed = testEditor(() => [paragraph(...nodes())]);
    const { body, mentions } = typed.snapshot();
    const received = applyMentionLinks(body, mentions);
    const urls = descendants(readMarkdown(received) ?? expect.unreachable()).flatMap((node) =>
      node.type === "link" && !node.url.startsWith("mention:") ? node.url : [],
    );
    expect([markdownPlainText(received), new Set(urls)]).toEqual([plainTextOf(typed), new Set([address])]);
  });

  test("a mention's range covers its escapes, whatever stands around it", () => {
    const { body, mentions } = testEditor(() => [
      paragraph(
        text("😀 VELMOMENTIONTOKEN0END "),
        formatted(createMentionNode("u1", "a_b"), "bold"),
        text(" "),
        formatted(createMentionNode("u2", "Код"), "code"),
        text(" "),
        text("Ура!", "bold"),
        createMentionNode("u3", "Оля"),
      ),
    ]).snapshot();
    expect(body).toBe("😀 VELMOMENTIONTOKEN0END **@a\\_b** `@Код` **Ура!**@Оля");
    expect(mentions.map(({ user_id, start, end }) => [user_id, body.slice(start, end)])).toEqual([
      ["u1", "@a\\_b"],
      ["u3", "@Оля"],
    ]);
  });
});

describe("reading and writing again", () => {
  const olga = () => createMentionNode("u1", "Оля");
  test.each<[string, () => LexicalNode[]]>([
    ["after bold that ends in punctuation", () => [text("Ура!", "bold"), olga()]],
    ["before italic that begins with it", () => [olga(), text("«да»", "italic")]],
    ["in bold between two letters", () => [text("а"), formatted(olga(), "bold"), text("б")]],
  ])("a mention %s leaves no marker behind, for the writer or the reader", (_, nodes) => {
    const typed = testEditor(() => [paragraph(...nodes())]);
    const written = typed.snapshot();
    const reloaded = testEditor(written);
    expect([plainTextOf(reloaded), reloaded.snapshot()]).toEqual([plainTextOf(typed), written]);
    expect(markdownPlainText(applyMentionLinks(written.body, written.mentions))).toBe(plainTextOf(typed));
  });

  test.each([
    "",
    "# Заголовок\n\n**a *b* ~~c~~** `d`",
    "> раз  \n> два\n\nответ",
    "3. a\n4. b\n\n   - c\n\n   после",
    "- [x] сделано\n- [ ] нет",
    "```ts\n+ a  \n\n  1) *b*\n```",
    '[**текст**](https://a.ru "Заголовок") [https://a.ru](https://a.ru) ivan@mail.ru',
  ])("keeps %j", (body) => {
    expect(testEditor(body).snapshot().body).toBe(body);
  });

  test.each([
    "+ да\n  + и ещё",
    "1) раз\n2. два\n- три\n# не заголовок\n> не цитата",
    "  отступ\n    глубже  \n\tтаб\nконец  ",
    "*a* _b_ `c` [d](e) <b> &amp; \\ ~~f~~ | a",
    "адрес в конце https://ya.ru ",
    "\tи с отступом https://ya.ru\t",
  ])("gives the typed text %j back", (typed) => {
    const written = testEditor(() => [paragraph(...$generateNodesFromRawText(typed))]).snapshot();
    expect(plainTextOf(testEditor(written))).toBe(typed);
  });

  test.each(["| a | b |\n| - | - |\n| 1 | 2 |", "---", "<div>\nx\n</div>", "![кот](cat.png)", "[a]: https://a.ru"])(
    "keeps %j, which it cannot show, as source text",
    (body) => expect(plainTextOf(testEditor(body))).toBe(body),
  );

  test.each([
    "| a\\|b | **в** |\n|---|--:|\n| C:\\\\x | [тут][a] |\n\n[a]: https://a.ru",
    "---",
    "до ![кот_1](cat.png) и сноска[^1]\n\n[^1]: *текст*",
    "> выше\n>\n> | a |\n> | - |\n>\n> ниже",
    "<!-- velmo-cite:m1 -->",
    "[важно]: завтра",
  ])("an edit elsewhere leaves %j as it came", (source) => {
    const editor = testEditor(`Итог\n\n${source}`);
    editor.update(() => selectText("", "Итог"));
    editor.update(() => rangeSelection()?.insertText("и"));
    expect(editor.snapshot().body).toBe(`Итоги\n\n${source}`);
  });

  test("a mention in a table stays a mention", () => {
    const snapshot = { body: "| @Оля |\n| - |", mentions: [{ user_id: "u1", label: "Оля", start: 2, end: 6 }] };
    expect(testEditor(snapshot).snapshot()).toEqual(snapshot);
  });

  test.each(["stars behind a false fence", "a long table", "escapes", "a shared address"])(
    "a text too costly to parse goes back as it came: %s",
    (name) => {
      const body = AWKWARD_TEXTS[name]?.trim() ?? "";
      expect(testEditor(body).snapshot().body === body).toBe(true);
    },
  );

  test("a used definition lives on in its link", () => {
    expect(testEditor("[тут][a]\n\n[a]: https://a.ru").snapshot().body).toBe("[тут](https://a.ru)");
  });

  test("takes only the mention ranges that fit the text, also when they count code points", () => {
    const body = "😀 @Оля Ли и @Иван `@Пётр`";
    const mention = (user_id: string, label: string, start: number) => ({
      user_id,
      label,
      start,
      end: start + label.length + 1,
    });
    const mentions = [
      mention("code-points", "Оля Ли", 2),
      mention("overlapping", "Оля", 3),
      mention("wrong-text", "Олег", 13),
      mention("in-code", "Пётр", 20),
    ];
    expect(testEditor({ body, mentions }).snapshot()).toEqual({
      body,
      mentions: [mention("code-points", "Оля Ли", 3)],
    });
  });
});
