import { expect, test } from "vitest";
import { message } from "../../conversations/testing/sampleRecords.ts";
import { createBotSearch, typedCommand } from "./botMessages.ts";
import {
  botCommandSuggestions,
  latestBotMarkupMessageId,
  parseBotMarkup,
  safeExternalUrl,
  splitByEntities,
} from "./botRules.ts";

const fromBot = (index: number, data: Record<string, unknown>, more = {}) =>
  message(index, { sender_is_virtual: true, parts: [{ type: "telegram", data }], ...more });

test("only a living message of a virtual user has markup, and only its sound pieces", () => {
  const bold = { type: "bold", offset: 0, length: 2 };
  const key = { text: "Да", callback_data: "yes" };
  const data = {
    entities: [bold, null, { ...bold, offset: 0.5 }, { ...bold, url: 7 }],
    reply_markup: { inline_keyboard: [[key, { text: "Пусто" }], "row", [{ url: "https://a.example" }]] },
    composer_markup: {},
  };
  expect(parseBotMarkup(fromBot(1, data))).toEqual({ entities: [bold], reply_markup: { inline_keyboard: [[key]] } });

  const pretenders = [fromBot(2, data, { sender_is_virtual: false }), fromBot(3, data, { deleted_for_all: true })];
  expect(pretenders.map(parseBotMarkup)).toEqual([undefined, undefined]);
  const others = [fromBot(4, {}), fromBot(5, data, { conversation_id: "other" })];
  expect(latestBotMarkupMessageId([fromBot(0, data), fromBot(1, data), ...pretenders, ...others], "chat")).toBe("m1");
});

test("overlapping entities cut the text at every edge; those outside it are ignored", () => {
  const entity = (type: string, offset: number, length: number) => ({ type, offset, length });
  const entities = [entity("a", 2, 8), entity("b", 4, 2), entity("c", 11, 2), entity("d", -1, 3), entity("e", 1, 0)];
  const segments = splitByEntities("🙂23456789ab", entities);
  expect(segments.map(({ text, entities }) => `${text}:${entities.map(({ type }) => type).join("")}`)).toEqual([
    "🙂:",
    "23:a",
    "45:ab",
    "6789:a",
    "ab:",
  ]);
});

test.for([
  ["HTTPS://Example.org", "https://example.org/"],
  ["tg://resolve?domain=bot", "tg://resolve?domain=bot"],
  ["tg:resolve", undefined],
  [" javascript://example.org/%0Aalert(1)", undefined],
  ["/settings", undefined],
])("the address %s", ([address, safe]) => expect(safeExternalUrl(address)).toBe(safe));

test("commands are suggested while one is being typed, with the bot's name in a group", () => {
  const bots = [
    { username: "a_bot", commands: ["stats", "help"].map((command) => ({ command, description: "" })) },
    { username: "b_bot" },
  ];
  const offered = (inGroup: boolean) => botCommandSuggestions(bots, inGroup, "/ST").map(({ command }) => command);
  expect(offered(true)).toEqual(["/stats@a_bot", "/start@b_bot"]);
  expect(offered(false)).toEqual(["/stats", "/start"]);
  expect(["/", "/my\\_r@b", "/start ", "/ст", "a/b"].map(typedCommand)).toEqual(["/", "/my_r@b", "", "", ""]);
});

test("a bot's message is noticed wherever it enters a window, and forgotten when it leaves", () => {
  const [first, last, bot] = [message(1), message(3), fromBot(2, {})];
  const holdsBotMessage = createBotSearch();
  const windows = [
    [[first, last], false],
    [[first, bot], true],
    [[first, bot, fromBot(4, {})], true],
    [[first, bot, last], true],
    [[first, { ...bot, deleted_for_all: true }, last], false],
    [[bot, first, last], true],
    [[], false],
  ] as const;
  for (const [messages, expected] of windows) expect(holdsBotMessage(messages)).toBe(expected);
});
