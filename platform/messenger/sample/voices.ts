import type { User } from "../organisation.ts";
import { searchForm } from "../searchForm.ts";
import { PEOPLE } from "./facts.ts";

/** The first pattern that a message matches gives the answer; "{имя}" is the name of whoever asked. */
type Topics = [pattern: RegExp, answer: string][];

const COLLEAGUE_TOPICS: Topics = [
  [/привет|здравствуй|добр(ое|ый)/, "Привет, {имя}! Я на связи, рассказывай"],
  [/спасибо|благодар/, "Всегда пожалуйста 🙂"],
  [/как (дела|ты|жизнь)/, "Бегаю между встречами, но всё по плану. А у тебя?"],
  [/обед|кофе/, "Я за! Встречаемся внизу через десять минут?"],
  [/правлени|доклад|слайд/, "К правлению почти всё готово. Осталось вставить свежие цифры пилота"],
  [/созвон|встреч|позвон/, "Давай после четырёх, у меня как раз будет окно"],
  [/\?\s*$/, "Хороший вопрос. Уточню и вернусь с ответом до вечера"],
];

const ANYONE = ["Принято, спасибо!", "Хорошо, посмотрю сегодня", "Договорились 👍"];

const OWN_WORDS: Record<string, string[]> = {
  [PEOPLE.marina.id]: [
    "Отлично, так и сделаем",
    "Согласна. Добавлю это в доклад",
    "Записала. Напомни мне перед правлением, ладно?",
    "Мне нравится. Только давай **короче**, у нас всего десять минут 🙂",
  ],
  [PEOPLE.ilya.id]: ["Завёл задачу, возьму после выпуска", "У меня на стенде работает. Сейчас проверю на боевом"],
  [PEOPLE.olga.id]: ["Сейчас набросаю пару вариантов", "Поняла! Поправлю макет и покажу"],
  [PEOPLE.timur.id]: ["Гляну в логах, минуту", "На графиках всё ровно, но я присмотрю"],
  [PEOPLE.aliya.id]: ["Пересчитаю и пришлю таблицу", "Спасибо! Учту в отчёте"],
};

/** What a made-up person says to a text. `turn` counts their answers, so they do not repeat themselves at once. */
export function answerText(speaker: User, asker: User, text: string, turn: number): string {
  const otherwise = OWN_WORDS[speaker.id] ?? ANYONE;
  const answer =
    COLLEAGUE_TOPICS.find(([pattern]) => pattern.test(searchForm(text)))?.[1] ?? otherwise[turn % otherwise.length];
  return (answer ?? "").replace("{имя}", () => asker.firstName);
}
