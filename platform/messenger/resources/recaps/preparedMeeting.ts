/*
 * Holds the prepared summary of one meeting: an overview and topics with decisions, questions,
 * contradictions and actions. Seconds from the start of the recording stand for turns of the
 * transcript, and storedRecap.ts makes turn ids of them. Each second must therefore be the exact
 * start of a turn, or the id built from it leads nowhere.
 */
import type { PersonKey } from "../../sample/facts.ts";

// The summary of the meeting whose recording and transcript lie in `samples`.

interface Topic {
  title: string;
  /** The stretches of talk, each from the second of its first turn to that of its last. */
  ranges: [first: number, last: number][];
  items: Item[];
}

/**
 * Apart from from and owner, the fields go into the recap record as they stand.
 */
interface Item {
  kind: "decision" | "open_question" | "contradiction" | "action";
  text: string;
  /** The seconds of the turns that say so, the plainest first. */
  from: number[];
  /**
   * A key of PEOPLE, which the record replaces with the person's name. The proposed action has
   * none.
   */
  owner?: PersonKey;
  /**
   * Words as people say them, such as "завтра", not a date to compute with.
   */
  deadline?: string;
  /**
   * Used here for actions alone.
   */
  status?: string;
}

export const MEETING_OVERVIEW =
  "Три отделения из четырёх идут выше плана. В Мурманске карты лежат невыданными: уведомления ушли на старые номера, " +
  "клиентов обзвонят. Тираж начинаем сразу после правления, дату рекламы правление выберет из двух.";

/**
 * The order matters, because ids are made from positions: the second item of the first topic
 * becomes "item-1-2". Moving entries changes their ids.
 */
export const MEETING_TOPICS: Topic[] = [
  {
    title: "Результаты пилота",
    ranges: [
      [5, 56],
      [159, 170],
    ],
    items: [
      {
        kind: "decision",
        text: "Тираж на все отделения начинаем сразу после правления.",
        from: [50, 56],
      },
      {
        kind: "action",
        text: "собрать экран с цифрами для правления",
        from: [150, 155],
        owner: "aliya",
        deadline: "завтра к обеду",
        status: "согласовано",
      },
      {
        kind: "action",
        text: "отдать в пилот исправление оплаты в метро",
        from: [44],
        owner: "ilya",
        deadline: "завтра",
        status: "согласовано",
      },
    ],
  },
  {
    title: "Невыданные карты в Мурманске",
    ranges: [[62, 92]],
    items: [
      { kind: "open_question", text: "Продлевать ли пилот в Мурманске на неделю?", from: [82, 87] },
      { kind: "contradiction", text: "Сколько клиентов не получили уведомление: названы и 74, и 68.", from: [67, 71] },
      {
        kind: "action",
        text: "обзвонить клиентов, чьи карты лежат в отделении",
        from: [77],
        owner: "anna",
        deadline: "за два дня",
        status: "согласовано",
      },
    ],
  },
  {
    title: "Реклама и сроки",
    ranges: [[98, 143]],
    items: [
      { kind: "decision", text: "Макет щитов «Полярный день» утверждён.", from: [109, 98] },
      {
        kind: "open_question",
        text: "Запускать рекламу вместе с тиражом или через десять дней?",
        from: [126, 120, 138],
      },
      { kind: "action", text: "согласовать смету наружной рекламы", from: [143], status: "предложено" },
    ],
  },
];
