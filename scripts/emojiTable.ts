import { createRequire } from "node:module";
import type { Plugin } from "vite";
import type { EmojiCategory, EmojiEntry } from "../client/records/emoji.ts";

interface PublishedEmoji {
  hexcode: string;
  unicode: string;
  label: string;
  tags?: string[];
  /** The letters that flags are spelt with have none. */
  group?: number;
  skins?: PublishedEmoji[];
}

const MODULE_ID = "virtual:emoji-table";

/** `groups` are those of the published data. The first category takes its members from them by code point. */
const CATEGORIES = [
  { id: "smileys", label: "Смайлы", groups: [] },
  { id: "emotions", label: "Эмоции", groups: [0] },
  { id: "people", label: "Люди и жесты", groups: [1, 2] },
  { id: "nature", label: "Животные и природа", groups: [3] },
  { id: "food", label: "Еда и напитки", groups: [4] },
  { id: "places", label: "Места и транспорт", groups: [5] },
  { id: "activities", label: "Досуг", groups: [6] },
  { id: "objects", label: "Предметы", groups: [7] },
  { id: "symbols", label: "Символы", groups: [8] },
  { id: "flags", label: "Флаги", groups: [9] },
];
const SMILEY = /^[\u{1F600}-\u{1F64F}\u{1FAE0}-\u{1FAEF}]/u;

const CURATED: Partial<Record<string, [label: string, ...synonyms: string[]]>> = {
  "😀": ["Улыбка", "улыбка", "счастье", "smile", "happy"],
  "😁": ["Радость", "радость", "happy", "joy"],
  "😂": ["Слёзы радости", "смех", "лол", "laugh"],
  "😊": ["Тепло", "милый", "приятно", "blush"],
  "😍": ["Влюблён", "любовь", "сердце", "love"],
  "😎": ["Круто", "cool", "очки"],
  "😘": ["Поцелуй", "kiss", "поцелуй"],
  "😭": ["Плачу", "cry", "слёзы"],
  "🙌": ["Ура", "celebrate", "yay"],
  "🙏": ["Спасибо", "thanks", "pray", "пожалуйста"],
  "👋": ["Привет", "hello", "wave", "привет"],
  "👍": ["Палец вверх", "ок", "like", "thumbs up"],
  "👎": ["Палец вниз", "dislike", "нет"],
  "👏": ["Аплодисменты", "clap"],
};

/** Makes the client's emoji table from the published data, so that no generated megabyte lies in the repository. */
export function emojiTable(): Plugin {
  return {
    name: "emoji-table",
    resolveId: (id) => (id === MODULE_ID ? `\0${MODULE_ID}` : null),
    // JSON is parsed several times faster than a script that says the same.
    load: (id) =>
      id === `\0${MODULE_ID}`
        ? `export const table = JSON.parse(${JSON.stringify(JSON.stringify(categories()))})`
        : null,
  };
}

function categories(): EmojiCategory[] {
  const english = new Map(published("en").map((emoji) => [emoji.hexcode, emoji]));
  const members = Map.groupBy(published("ru"), ({ unicode, group }) =>
    SMILEY.test(unicode) ? CATEGORIES[0] : CATEGORIES.find(({ groups }) => groups.some((one) => one === group)),
  );
  return CATEGORIES.map((category) => ({
    id: category.id,
    label: category.label,
    emojis: (members.get(category) ?? [])
      .map((russian) => entryOf(russian, english.get(russian.hexcode)))
      // UTF-8 sorts as the code points do; the UTF-16 of strings does not.
      .toSorted((a, b) => Buffer.compare(Buffer.from(a.emoji), Buffer.from(b.emoji))),
  }));
}

/** Every skin tone stands by itself, with the words of its base. */
function published(language: string): PublishedEmoji[] {
  const bases: PublishedEmoji[] = createRequire(import.meta.url)(`emojibase-data/${language}/compact.json`);
  return bases.flatMap((base) => [base, ...(base.skins ?? []).map((skin) => ({ ...skin, tags: base.tags }))]);
}

function entryOf(russian: PublishedEmoji, english: PublishedEmoji | undefined): EmojiEntry {
  // The data adds a selector to some emoji that need none. As reactions they would differ from everyone else's.
  const emoji = russian.unicode.replace(/^(\p{Emoji_Presentation})\uFE0F$/u, "$1");
  const [label = russian.label, ...synonyms] = CURATED[emoji] ?? [];
  const words = [russian, english].flatMap((named) => (named ? [named.label, ...(named.tags ?? [])] : []));
  return { emoji, label, keywords: [...new Set([...synonyms, ...words])] };
}
