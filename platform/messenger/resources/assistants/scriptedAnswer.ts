import type { JsonRecord } from "../../../../client/records/json.ts";
import { asList } from "../../../../shared/untrusted.ts";
import { userById } from "../../accounts/users.ts";
import type { Organisation, StoredMessage } from "../../organisation.ts";
import { searchForm } from "../../searchForm.ts";
import type { ResearchOrder } from "./researchScript.ts";
import type { ToolConnections } from "./toolConnections.ts";

export interface Answer {
  thinking?: string;
  steps?: string[];
  card?: JsonRecord;
  text: string;
}

interface Request {
  message: StoredMessage;
  /** In search form. */
  words: string;
  firstName: string;
  tools: ToolConnections;
}

const BRANCHES = [
  { stem: "казан", name: "Казань", issued: 412, note: "лучший результат" },
  { stem: "тюмен", name: "Тюмень", issued: 388, note: "выше плана" },
  { stem: "псков", name: "Псков", issued: 175, note: "выше плана" },
  { stem: "мурманск", name: "Мурманск", issued: 96, note: "ниже плана на 21%" },
];

const CALENDARS = [
  {
    stem: "рабоч",
    title: "Рабочий",
    events: ["**11:00** Планёрка по запуску", "**15:00** Правление", "**17:30** Созвон с типографией"],
  },
  { stem: "команд", title: "Команда запуска", events: ["**10:00** Разбор пилота", "**16:00** Показ макетов"] },
];

const OFFER =
  "Попросите **сводку** по пилоту, **план** запуска или **письмо** клиентам. Ещё можно написать «покажи **встречи**» или «**исследуй** рынок карт».";

/** The first pattern that a request matches gives the answer. */
const TOPICS: [pattern: RegExp, answer: (request: Request) => Answer | ResearchOrder][] = [
  [/исследу|исследован|изучи/, research],
  [/календар|встреч|расписани|рабочий|команда запуска/, agenda],
  [/сводк|пилот|цифр|выдач|казан|тюмен|псков|мурманск/, summary],
  [/план|срок|запуск/, plan],
  [/письм|текст|напиши/, letter],
  [/спасибо|благодар/, ({ firstName }) => ({ text: `Рада помочь, ${firstName}!` })],
  [/привет|здравствуй|добр(ое|ый)/, ({ firstName }) => ({ text: `Здравствуйте, ${firstName}! ${OFFER}` })],
];

export function scriptedAnswer(
  organisation: Organisation,
  message: StoredMessage,
  tools: ToolConnections,
): Answer | ResearchOrder {
  const words = searchForm(message.body);
  const { firstName } = userById(organisation, message.senderId);
  const answer = TOPICS.find(([pattern]) => pattern.test(words))?.[1];
  return (
    answer?.({ message, words, firstName, tools }) ?? {
      text: `На этом пробном сервере я отвечаю по заготовкам и знаю только про запуск карты «Север». ${OFFER}`,
    }
  );
}

function summary({ words }: Request): Answer {
  const named = BRANCHES.filter(({ stem }) => words.includes(stem));
  const branches = named.length > 0 ? named : BRANCHES;
  const total = branches.reduce((sum, { issued }) => sum + issued, 0);
  const lines = branches.map(({ name, issued, note }) => `- **${name}**: ${issued}, ${note}`);
  const advice = branches.some(({ stem }) => stem === "мурманск") && "Советую начать с обзвона клиентов в Мурманске.";
  return {
    thinking: `Нужны цифры за неделю: ${branches.map(({ name }) => name).join(", ")}. Сравню их с **планом** и отмечу, где требуется решение.`,
    steps: ["Открыла отчёт по выдаче", "Сверила выдачу с планом"],
    text: [`За неделю выдано карт: **${total.toLocaleString("ru")}**.`, lines.join("\n"), advice]
      .filter(Boolean)
      .join("\n\n"),
  };
}

function plan(): Answer {
  return {
    steps: ["Перечитала чат запуска"],
    text: "План запуска такой:\n\n1. **Пилот** в четырёх отделениях идёт вторую неделю\n2. **Тираж** заказываем после решения правления\n3. **Реклама** стартует через десять дней после тиража\n\nБлижайший шаг — правление в 15:00.",
  };
}

function letter({ firstName }: Request): Answer {
  return {
    thinking: "Клиенту важно одно: карта готова и что взять с собой. Хватит двух фраз.",
    text: `Вот черновик:\n\n> Здравствуйте! Ваша карта «Север» готова и ждёт вас в отделении. Возьмите с собой паспорт, это займёт пять минут.\n> ${firstName}, Северный банк`,
  };
}

function agenda({ message, words, tools }: Request): Answer {
  if (!tools.isConnected(message.senderId, "calendar")) {
    return {
      card: {
        kind: "auth_required",
        title: "Подключение календаря",
        message: "Чтобы показать встречи, нужен доступ к вашему календарю. Только чтение.",
        auth_url: tools.signInAddress(message.senderId, "calendar"),
      },
      text: "Подключите календарь, и я сразу вернусь к вопросу.",
    };
  }
  const calendar = CALENDARS.find(({ stem }) => words.includes(stem));
  if (calendar) {
    const events = calendar.events.map((event) => `- ${event}`).join("\n");
    return { steps: [`Открыла календарь «${calendar.title}»`], text: `Встречи на сегодня:\n\n${events}` };
  }
  const options = CALENDARS.map(({ stem, title }) => ({
    connection_id: "calendar",
    calendar_id: stem,
    calendar_title: title,
    account_label: "Северный банк",
  }));
  return {
    card: { kind: "selection_required", message: "У вас два календаря.", options },
    text: "В каком посмотреть? Напишите его название.",
  };
}

function research({ message, tools }: Request): Answer | ResearchOrder {
  const provider = "bitrix24";
  const usesDeals = tools.isConnected(message.senderId, provider);
  const isSkipped = message.parts?.some(({ data }) => asList(data?.research_skip_connectors).includes(provider));
  if (usesDeals || isSkipped) {
    const named = /(?:исследуй|исследование|изучи)\S*\s+(.+)/i.exec(message.body)?.[1] ?? "";
    const topic = named.replace(/[^\p{L}\p{N} ,-]/gu, "").trim();
    return { topic: topic.slice(0, 80) || "рынок карт", usesDeals };
  }
  return {
    card: {
      kind: "auth_required",
      provider,
      message: "Для глубокого исследования пригодятся ваши сделки из CRM. Без них возьму только открытые источники.",
      auth_url: tools.signInAddress(message.senderId, provider),
      allow_skip: true,
      skip_label: "Продолжить без CRM",
    },
    text: "Начну, как только выберете.",
  };
}
