/*
 * Drafts the texts of a new agent or skill from its title, without any language model. Both routes
 * check the title, look up a trade whose pattern fits it, and fill the trade's task and rules into
 * fixed sentences. Nothing is stored: the caller gets a partial record back.
 */
import type { AgentSkill, VirtualUser } from "../../../../client/records/agent.ts";
import type { Messenger } from "../../messenger.ts";
import { searchForm } from "../../searchForm.ts";
import { askedSpace, titleOf } from "./requests.ts";

/**
 * The task is set after phrases such as «Твоя задача —» and «Помогает», so its wording has to fit
 * all of them.
 */
interface Trade {
  /** Begins with an infinitive. */
  task: string;
  rules: string[];
}

/**
 * The first matching row wins, so the order matters: «Проверка договоров» fits both the critic's
 * and the lawyer's pattern and gets the critic's trade. Patterns are tested against what
 * searchForm makes of a title, so a new one has to be written in that form. The word boundaries
 * keep hr from matching inside a word such as chrome.
 */
const TRADES: [RegExp, Trade][] = [
  [
    /критик|рецензент|провер/,
    {
      task: "находить слабые места в идеях, текстах и решениях",
      rules: ["Начинай с самого серьёзного риска.", "К каждому замечанию предлагай улучшение."],
    },
  ],
  [
    /аналит|сводк|отчет/,
    {
      task: "разбирать данные, сравнивать варианты и делать выводы",
      rules: ["Сначала давай вывод, потом цифры.", "Называй источник и период каждого показателя."],
    },
  ],
  [
    /юрис|договор|комплаенс/,
    {
      task: "разбирать договоры и объяснять правовые риски",
      rules: ["Ссылайся на пункт документа или норму закона.", "Спорные случаи передавай юристу."],
    },
  ],
  [
    /поддерж|клиент|консульт|эквайринг/,
    {
      task: "отвечать на вопросы клиентов и доводить их до решения",
      rules: ["Давай по одному шагу за раз.", "Никогда не спрашивай пароли, номер карты и коды из сообщений."],
    },
  ],
  [
    /кадр|\bhr\b|рекрут|наставни|адаптац/,
    {
      task: "отвечать на вопросы о работе в компании и помогать новичкам",
      rules: ["Подсказывай, к кому обратиться и какой документ нужен.", "Не раскрывай личные данные коллег."],
    },
  ],
  [
    /поиск|искать|новост/,
    {
      task: "находить свежие сведения и коротко их пересказывать",
      rules: ["Сверяй не меньше двух источников.", "Указывай ссылку и дату публикации."],
    },
  ],
];

/**
 * Added after the rules of whichever trade was chosen, the fallback included.
 */
const COMMON_RULES = ["Отвечай коротко, вежливо и по делу.", "Не выдумывай факты: если данных не хватает, спроси."];

/** Drafts of agents and skills, put together from the words of a title. */
export function proposals(messenger: Messenger): void {
  messenger.route("POST /v1/virtual-users/suggestions", (request): Partial<VirtualUser> => {
    const space = askedSpace(messenger, request);
    const title = titleOf(request.body, "display_title");
    const { task, rules } = tradeOf(title);
    return {
      prompt: `Ты **${title}**, AI-агент пространства «${space.title}». Твоя задача — ${task}.\n\n${listOf(rules)}`,
      greeting_message: `Здравствуйте! Я ${title}. Моя работа — ${task}. С чего начнём?`,
    };
  });

  messenger.route("POST /v1/agent-skills/suggestions", (request): Partial<AgentSkill> => {
    // The draft says nothing of the space, so the result is dropped; the call remains for the
    // refusal it may raise.
    askedSpace(messenger, request);
    const title = titleOf(request.body, "title");
    const { task, rules } = tradeOf(title);
    return {
      description: `Помогает ${task}.`,
      when_to_use: `Когда просьба относится к теме «${title}».`,
      prompt_markdown: listOf(rules),
    };
  });
}

/**
 * Falls back to a general trade when no pattern fits, so a valid title gets a draft whatever its
 * subject. The fallback quotes the title as typed, not its search form.
 */
function tradeOf(title: string): Trade {
  return (
    TRADES.find(([pattern]) => pattern.test(searchForm(title)))?.[1] ?? {
      task: `решать вопросы по теме «${title}»`,
      rules: ["Сначала уточни, какой результат нужен.", "Заканчивай ответ следующим шагом."],
    }
  );
}

/**
 * Makes a Markdown list, one rule to a line; two rules of a trade and the two common ones give
 * four lines.
 */
function listOf(rules: string[]): string {
  return [...rules, ...COMMON_RULES].map((rule) => `- ${rule}`).join("\n");
}
