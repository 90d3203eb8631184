import { expect, test } from "vitest";
import { BEASTS_PACK_ID } from "../../../platform/messenger/resources/stickers/knownPacks.ts";
import { PEOPLE } from "../../../platform/messenger/sample/facts.ts";
import { BANK_SPACE_ID } from "../../../platform/messenger/sample/groupScripts.ts";
import { startClient, startServer } from "../../conversations/testing/runningClient.ts";
import { featuredStickerPacks } from "./featuredStickerPacks.ts";
import { describeStickerImportProgress } from "./importTexts.ts";
import { buildLargeEmojiPacks, createEmojiSticker } from "./largeEmoji.ts";
import { importStickerPack, loadStickerPacks, removeStickerPackFromMine } from "./packActions.ts";
import { parseStickerPackRef, withoutSpace } from "./packRules.ts";
import { stickerPicker } from "./stickerPicker.ts";
import { filterFeaturedPacks, filterStickerPacks } from "./stickerSearch.ts";

async function withPicker(personId = PEOPLE.pavel.id) {
  const { server } = await startServer();
  server.settings.answerPace = 0;
  const { app } = await startClient(server, { personId });
  const state = () => app.slice(stickerPicker).get();
  const load = () => loadStickerPacks(app, BANK_SPACE_ID, new AbortController().signal);
  return { server, app, state, load, titles: () => state().packs.map(({ title }) => title) };
}

test.for([
  [" @Cats ", "cats"],
  ["https://t.me/addstickers/Cats?x=1", "cats"],
  ["t.me/addemoji/Cats/", "cats"],
  ["cats#top", "cats"],
])("the pack of «%s» is %s", ([typed = "", ref]) => expect(parseStickerPackRef(typed)).toBe(ref));

test.for([
  [NaN, "Подключаемся", "Начинаем"],
  [1500, "Загружаем", "1 с"],
  [65_000, "Импортируем большой", "1 мин 5 с"],
] as const)("an import at %s ms", ([ms, label, elapsedLabel]) => {
  expect(describeStickerImportProgress(ms)).toEqual({ label: expect.stringContaining(label), elapsedLabel });
});

test("stickers are found by the words of their emoji, and featured packs by tags and titles", () => {
  const packs = [...buildLargeEmojiPacks(), { id: "other", title: "Другой", stickers: [{ id: "one" }] }];
  expect(filterStickerPacks(packs, "ракета")).toMatchObject([{ stickers: [{ emoji: "🚀" }] }]);
  expect(filterFeaturedPacks(featuredStickerPacks, "котики").map(({ ref }) => ref)).toEqual([
    "meeting_cat",
    "sleepy_kittens",
  ]);
  expect(createEmojiSticker("😀").id).toBe("emoji-8J-YgA");
});

test("a pack belongs to a space until the last one lets it go", () => {
  const inOne = withoutSpace({ id: "", title: "", scopes: ["user", "space"], space_ids: ["a", "b"] }, "a");
  expect([inOne.scopes, withoutSpace(inOne, "b").scopes]).toEqual([["user", "space"], ["user"]]);
});

test("the built-in pack outlasts a failed list and a removal; a second import joins the owners", async () => {
  const { server, app, state, load, titles } = await withPicker();
  server.faults.drop("GET /v1/stickers/packs", { times: 1 });
  await load();
  expect([titles(), state().message]).toEqual([["Большие эмодзи"], "Каталог стикеров загружен локально."]);

  await load();
  await importStickerPack(app, "altai_trip", { scope: "user" });
  await removeStickerPackFromMine(app, BEASTS_PACK_ID);
  await importStickerPack(app, "altai_trip", { scope: "space", spaceId: BANK_SPACE_ID });
  expect(titles()).toEqual(["Алтай", "Большие эмодзи", "Искры"]);
  expect(state().packs[0]?.scopes).toEqual(["user", "space"]);

  const last = { id: BEASTS_PACK_ID, title: "Звери", scopes: ["user" as const] };
  app.slice(stickerPicker).set({ packs: [last] });
  await removeStickerPackFromMine(app, last.id);
  expect(titles()).toEqual(["Большие эмодзи"]);
});

test("a long import that nobody has waited for is there all the same", async () => {
  const { server, app, state, titles } = await withPicker();
  server.faults.drop("POST /v1/stickers/import", { times: 1, lose: "answer" });
  await importStickerPack(app, "altai_trip", { scope: "user" });
  expect([titles()[0], state().message, state().runningImport]).toEqual(["Алтай", "", null]);
});

test("each failed import says why, changes nothing, and frees the buttons", async () => {
  const { app, state, load, titles } = await withPicker(PEOPLE.ilya.id);
  await load();
  expect(state().manageableSpaces).toEqual([]);
  for (const [ref, scope, reason] of [
    ["какой-то пак", "user", /не похоже на ссылку/],
    ["dance_tgs", "user", /нормализации TGS/],
    ["altai_trip", "space", /прав/],
  ] as const) {
    await importStickerPack(app, ref, { scope, spaceId: BANK_SPACE_ID });
    expect(state()).toMatchObject({ message: expect.stringMatching(reason), runningImport: null });
  }
  await load();
  expect(titles()).toEqual(["Большие эмодзи", "Искры"]);
});
