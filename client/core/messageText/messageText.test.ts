import { expect, test } from "vitest";
import type { Attachment } from "../../records/message.ts";
import { hasMarkdownSigns, parseMarkdown } from "./markdownParserRules.ts";
import { messagePlainText, messagePreviewText, type PreviewedMessage } from "./messagePreviewRules.ts";
import { markdownAstToText, markdownPlainText } from "./plainTextRules.ts";
import { escapeMarkdownForPreview } from "./plusMarkersRules.ts";
import { typedText } from "./typedText.ts";

const spoiler = (offset: number, length: number) => ({ type: "spoiler", offset, length });
const ONLY_MARKS = "<!-- velmo-cite:a.1 -->\n[↩](velmo-message:1)";

test.each([
  ["> - + пункт\n&#32;1. +\n+1 голос\n-+ нет", "> - \\+ пункт\n&#32;1. \\+\n+1 голос\n-+ нет"],
  ["````\n+ a\n```\n~~~~\n+ b\n`````\n+ c", "````\n+ a\n```\n~~~~\n+ b\n`````\n\\+ c"],
  ["> ```\n> + a\n+ b", "> ```\n> + a\n\\+ b"],
  ["```a`b\n+ c", "```a`b\n\\+ c"],
])("a plus marker is escaped outside of fences: %j", (text, escaped) => {
  expect(escapeMarkdownForPreview(text)).toBe(escaped);
});

test.each([
  ["+ пункт", "+ пункт"],
  ["просто\nтекст", "просто текст"],
  ["Смотри:\n```js\nlet a\n```\nвот", "Смотри: код вот"],
  ["# За**го**ловок\n- `раз`\n- ![два](x.png)", "Заголовок раз два"],
  ["2. да\n3. нет\n\n- раз", "2. да 3. нет раз"],
  ["15.", "15."],
  ["| a | b |\n|---|---|\n| 1 | 2 |", "a b 1 2"],
  ["[@Алия](velmo-mention:1) [↩](https://a.example) <b>[^1]\n\n[^1]: сноска", "@Алия ↩ <b>"],
  [ONLY_MARKS, ""],
  ["[важно]: завтра", "[важно]: завтра"],
])("plain text of %j", (text, plain) => {
  expect(markdownPlainText(text)).toBe(plain);
});

test.each([
  ["a\\_b\\*c 1\\. `a\\*b` **d\\#**", "a_b*c 1. `a\\*b` **d#**"],
  ["а:  \n  б  \n&#x20;   \\- в", "а:\n  б\n    - в"],
  ["[https://a.ru/b_c](https://a.ru/b_c) [а](https://a.ru)", "https://a.ru/b_c [а](https://a.ru)"],
  ["а\n```\na\\*b\n```", "а\n```\na\\*b\n```"],
  ["```sh\na\\*b\n\n  c\n```", "a\\*b\n\n  c"],
  ["`npm run a_b`", "npm run a_b"],
  ["**Сайт:** «[www.a.ru](http://www.a.ru)», a\\_b\\@c.ru", "**Сайт:** «www.a.ru», a_b@c.ru"],
  ["Иван \\<<ivan@mail.ru>>", "Иван <ivan@mail.ru>"],
])("%j is copied as it was typed", (body, typed) => {
  expect(typedText(body)).toBe(typed);
});

test("text that skips the parser would have come out of it unchanged", () => {
  const pieces = ["да", "a", "1", "www", "b.ru", "http", " ", " ", "\n", ..."\\`*_~[]()<>&|#+-=:;./@!\t\r"];
  let seed = 1;
  const piece = () => pieces[(seed = (seed * 48271) % 2147483647) % pieces.length];
  const texts = Array.from({ length: 20_000 }, (_, index) => Array.from({ length: 1 + (index % 6) }, piece).join(""));
  const skipped = [...texts, "a@b.ru", "1. a", "a\n=", "a\n:-", "a\n\na"].filter((text) => !hasMarkdownSigns(text));

  for (const value of new Set(skipped)) {
    expect(parseMarkdown(value)?.children).toMatchObject([{ type: "paragraph", children: [{ type: "text", value }] }]);
  }
  expect(hasMarkdownSigns("Привет, @Алия! В 15:00 (зал №2) - ок?\nДа.")).toBe(false);
});

test("a preview that skips the parser reads as the parser would have it", () => {
  const words = ["да", "a", "1", " ", " ", "\n", "http://b.ru/c", "www.b.ru", "a@b.ru", ...'()«»".,!:-#/='];
  const pieces = [...words, ..."**_`".split(""), "**", "**", "__", "~~", "~~"];
  let seed = 1;
  const piece = () => pieces[(seed = (seed * 48271) % 2147483647) % pieces.length];
  const texts = Array.from({ length: 4000 }, (_, index) => Array.from({ length: 2 + (index % 10) }, piece).join(""));
  const misread = texts.filter((text) => {
    const tree = parseMarkdown(text);
    return tree && markdownAstToText(tree).replace(/\s+/g, " ").trim() !== markdownPlainText(text);
  });
  expect(misread).toEqual([]);
});

const files = (...kinds: string[]) => kinds.map((kind) => ({ kind }) as Attachment);

test.each<[PreviewedMessage, string, string?]>([
  [{ body: "**Важно**", attachments: files("image", "image") }, "**Важно**", "Важно"],
  [
    {
      body: "запас",
      parts: [
        { type: "thinking", text: "думаю" },
        { type: "text", text: " от" },
        { type: "text", text: "вет " },
      ],
    },
    "ответ",
  ],
  [
    {
      body: "Код 1234, пин 56",
      parts: [{ type: "telegram", data: { entities: [spoiler(4, 4), spoiler(14, 1e9), spoiler(-3, 2), null] } }],
    },
    "Код ••••, пин ••",
  ],
  [{ body: "подпись", sticker: { id: "s" } }, "Стикер"],
  [{ content_kind: "voice", attachments: files("file") }, "Голосовое сообщение"],
  [{ content_kind: "deleted", body: "тайна" }, "Сообщение удалено"],
  [{ body: ONLY_MARKS }, ""],
  [{ body: ONLY_MARKS, attachments: files("video") }, "Видео"],
  [{ attachments: files("image", "file") }, "2 вложения"],
  [{ attachments: files(...Array(12).fill("image")) }, "12 вложений"],
])("preview of %j", (message, preview, plain = preview) => {
  expect([messagePreviewText(message), messagePlainText(message)]).toEqual([preview, plain]);
});
