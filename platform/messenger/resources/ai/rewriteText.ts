/*
 * Corrects and restyles Russian text with regular expressions and word lists. The text runs
 * through one chain: verbatim stretches are swapped for single characters, the rest is mended,
 * then shortened, shaped as a post, changed by the wish, toned, translated and varied, and at the
 * end the stretches come back. A step takes the draft of the one before, so their order matters.
 * Nothing is stored between calls, and a wish or language beyond the lists can end in a Refusal
 * with 422.
 */
import { Refusal } from "../../http/replies.ts";
import {
  DICTIONARY,
  FILLERS,
  LANGUAGES,
  POST_FORMS,
  type Replacements,
  SPELLING,
  SYNONYMS,
  TONES,
} from "./wordLists.ts";

export interface WritingOrder {
  tone: string;
  /** Empty for no translation. */
  language: string;
  shorten: boolean;
  instructions: string;
  isPost: boolean;
}

/** Code, the targets of links, addresses, mentions and tags. */
const VERBATIM =
  /```[^]*?```|`[^`\n]+`|\]\([^)\s]*\)|(?:https?:\/\/|www\.)\S*[^\s.,!?*]|[\w.+-]*@[\p{L}\w.-]*[\p{L}\w]|#\p{L}+/gu;
/** A verbatim stretch waits under one character of this range. */
const FIRST_STAND_IN = 0xe000;
const STAND_INS = /[\ue000-\uf8ff]/g;
const POST_SETTING = /^(Post purpose:|Audience \(data\):|Do not use emojis|Use at most two|Choose emoji use).*$/gm;
const STYLES = {
  formal: /официальн|делов|строг/i,
  friendly: /друж|тепл/i,
  positive: /позитив|бодр/i,
  confident: /уверен/i,
};

/** A script in place of a model: it works by word lists, and says so when it is asked for more than they hold. */
export function rewriteText(text: string, order: WritingOrder, repeats = 0): string {
  const kept: string[] = [];
  // push returns the new length, so the first stretch gets U+E000 and index 0 in kept.
  const setAside = (stretch: string) => String.fromCharCode(FIRST_STAND_IN + kept.push(stretch) - 1);
  // A character of the range that the text already holds is set aside too; otherwise the last step
  // would swap it for another stretch.
  const pattern = new RegExp(`${STAND_INS.source}|${VERBATIM.source}`, "gu");
  let draft = mend(text.trim().replace(pattern, setAside));

  const wish = order.instructions.replace(POST_SETTING, "").replace("#сбой", "").trim();
  const tone = order.tone || Object.entries(STYLES).find(([, words]) => words.test(wish))?.[0] || "";
  const shorten = order.shorten || /короче|сократи/i.test(wish);
  if (shorten) draft = shortened(draft);
  // A post that comes back to be refined has its form already.
  if (order.isPost && !draft.startsWith("**")) draft = asPost(draft, order.instructions, shorten);
  // A wish that granted() cannot read still passes when a tone or shortening is in force, as those
  // may be all it asked for.
  if (wish) draft = granted(draft, wish) ?? (tone || shorten ? draft : refuseWish());
  if (Object.hasOwn(TONES, tone)) {
    const { words = {}, closing = "" } = TONES[tone] ?? {};
    const reworded = replaceWords(draft, words);
    // The closing stands in for a tone that found no word to change, and is not added twice.
    draft = reworded !== draft || draft.includes(closing) ? reworded : `${draft}\n\n${closing}`;
  }
  // After the tone, so that its closing is translated as well.
  if (order.language) draft = translated(draft, order.language);
  draft = variant(draft, repeats);
  return draft.replace(STAND_INS, (standIn) => kept[standIn.charCodeAt(0) - FIRST_STAND_IN] ?? standIn);
}

/**
 * Spelling comes first, since later rules look for the right words: «превет команда» turns into
 * «привет команда», gets its comma, then its capital and full stop, «Привет, команда.» Callers
 * mend a text again after cutting it; a comma or full stop already there is not doubled.
 */
function mend(text: string): string {
  return replaceWords(text, SPELLING)
    .replace(/(?<=\S) {2,}(?=\S)/g, " ")
    .replace(/(?<=\p{L}) +(?=[,.!?;:](?:\s|\p{L}|$))/gu, "")
    .replace(/(?<=\p{L}[,!?;])(?=\p{L})/gu, " ")
    .replace(
      /(?<=\p{L}{2})(?<!потому|только|пока|даже)(?= (?:потому что|что|чтобы|но|а|если|когда|котор\p{L}+) )/gu,
      ",",
    )
    .replace(/^(привет|здравствуйте|добрый день|коллеги)(?= \p{L})/iu, "$1,")
    .replace(/(?<=\S) - /g, " — ")
    .replace(/(?<=^[-*>#\d. ]*[*_[]*|(?:\p{L}{3}|\d{2})[.!?] [*_[]*)\p{Ll}/gmu, (letter) => letter.toUpperCase())
    .replace(/^(?![-#|]|\* |\d+\. ).*[\p{L}\d]$(?!\n\S)/gmu, "$&.");
}

/** Each repeat of an order gets the next of a few wordings. */
function variant(text: string, repeats: number): string {
  const reworded = replaceWords(text, SYNONYMS);
  const inLines = text.replace(/(?<=^[^-*>#\d].*\p{L}{3}[.!?]) (?=\p{Lu})/gmu, "\n\n");
  const lively = reworded.replace(/(?<=[\p{L}\d])\.$/u, "!");
  // Equal wordings count once, so a repeat changes the text if it can. «Спасибо.» has three, with
  // «Благодарю.» and «Благодарю!», and repeat number 3 is back at the first.
  const variants = [...new Set([text, reworded, inLines, lively])];
  return variants[repeats % variants.length] ?? text;
}

/** Without fillers and asides; a text that has none loses its later sentences, unless they hold a link or the like. */
function shortened(text: string): string {
  const fillers = new RegExp(`(?<!\\p{L})(?:${FILLERS.join("|")}),? | \\([^()\\ue000-\\uf8ff]*\\)`, "giu");
  const lean = text.replace(fillers, "");
  // A cut may take the start of a sentence: «Ну, план готов.» leaves «план готов.», which needs
  // its capital back.
  if (lean !== text) return mend(lean);
  return text.replace(/^.+$/gm, (line) => {
    const sentences = line.split(/(?<=\p{L}[.!?]) /u);
    // Half, rounded up: of three sentences the first two stay, and a single one is kept.
    return sentences
      .filter((sentence, index) => index < sentences.length / 2 || /[*_~\ue000-\uf8ff]/.test(sentence))
      .join(" ");
  });
}

function asPost(notes: string, instructions: string, shorten: boolean): string {
  const named =
    /^Post purpose: (\w+)\.$/m.exec(instructions)?.[1] ?? (notes.includes("?") ? "discussion" : "announcement");
  const purpose = Object.hasOwn(POST_FORMS, named) ? named : "announcement";
  const { emoji, closing, bullet } = POST_FORMS[purpose] ?? {};
  const audience = /^Audience \(data\): "(.+)"\.$/m.exec(instructions)?.[1];
  const wantsEmoji =
    /^Use at most/m.test(instructions) || (/^Choose emoji/m.test(instructions) && purpose !== "notice");
  const [first = "", ...rest] = sentencesOf(notes);
  return [
    `**${first.replaceAll("**", "").replace(/\.$/, "")}**${wantsEmoji ? ` ${emoji}` : ""}`,
    audience && `Для кого: ${audience}.`,
    bullet ? listOf(rest, bullet) : rest.join(" "),
    !shorten && closing,
  ]
    .filter(Boolean)
    .join("\n\n");
}

/** Nothing for a wish that the script does not understand. */
function granted(text: string, wish: string): string | undefined {
  const [, old, replacement = ""] = /^(?:замени|убери)(?:те)? «?(.+?)»?(?: на «?(.+?)»?)?$/i.exec(wish) ?? [];
  // Lower case, because replaceWords looks words up that way. With «убери» the replacement is
  // empty and the word goes.
  if (old) return mend(replaceWords(text, { [old.toLowerCase()]: replacement }).trim());
  const addition = /^добавь(?:те)?,? (?:что )?(.+)/i.exec(wish)?.[1];
  if (addition) return text.includes(mend(addition)) ? text : `${text}\n\n${mend(addition)}`;
  return /спис|пункт/i.test(wish) ? listOf(sentencesOf(text), "-") : undefined;
}

function refuseWish(): never {
  const known = "«замени … на …», «убери …», «добавь …», «списком», «короче» и названия тонов";
  throw new Refusal(422, "instruction_unknown", `Локальный сервер понимает только ${known}.`);
}

/** Word by word. What the dictionary lacks stays Russian. */
function translated(text: string, language: string): string {
  // An unknown language gives 0, which is the Russian column, hence the refusal.
  const column = LANGUAGES.indexOf(language) + 1;
  if (column === 0) {
    throw new Refusal(
      422,
      "language_unknown",
      "Локальный сервер переводит только на английский, испанский, китайский и арабский.",
    );
  }
  return replaceWords(text, Object.fromEntries(DICTIONARY.map((row) => [row[0], row[column]])));
}

function sentencesOf(text: string): string[] {
  // Two letters or digits must stand before the stop, so «1. План» is not split after its number
  // and then loses it as a list mark.
  return text.split(/(?<=[\p{L}\d]{2}[.!?]) |\s*\n\s*/u).map((sentence) => sentence.replace(/^(?:[-*]|\d+\.) /, ""));
}

function listOf(items: string[], bullet: "-" | "1."): string {
  return items.map((item, index) => `${bullet === "-" ? bullet : `${index + 1}.`} ${item}`).join("\n");
}

/** Whole words only, the longest first; a capital stays a capital. */
function replaceWords(text: string, replacements: Replacements): string {
  // Of two keys with the same start the regular expression takes the one listed first, so
  // «благодарю за внимание» has to come before «благодарю».
  const words = Object.keys(replacements).sort((a, b) => b.length - a.length);
  const choices = words.map((word) => word.replace(/[\\^$.*+?()[\]{}|/]/g, "\\$&")).join("|");
  // The lookarounds do the work of \b, which does not count Cyrillic as letters. It is a single
  // pass, so a replacement is not replaced in turn.
  return text.replace(new RegExp(`(?<![\\p{L}-])(?:${choices})(?![\\p{L}-])`, "giu"), (word) => {
    const replacement = replacements[word.toLowerCase()] ?? word;
    return /^\p{Lu}/u.test(word) ? replacement.charAt(0).toUpperCase() + replacement.slice(1) : replacement;
  });
}
