import { searchForm } from "../../searchForm.ts";

export interface ResearchOrder {
  topic: string;
  /** The asker has connected the CRM. */
  usesDeals: boolean;
}

export interface ResearchStep {
  text: string;
  source_count?: number;
  evidence_count?: number;
  /** The source does not answer at the first try. */
  isFlaky?: boolean;
}

export function researchSteps({ topic, usesDeals }: ResearchOrder): ResearchStep[] {
  const { sources, facts } = findings({ topic, usesDeals });
  return [
    { text: `Составляю план: ${topic}` },
    { text: "Ищу в открытых источниках", source_count: 6 },
    ...(usesDeals ? [{ text: "Читаю сделки в CRM", source_count: sources }] : []),
    {
      text: "Выписываю факты",
      source_count: sources,
      evidence_count: facts,
      isFlaky: searchForm(topic).includes("конкурент"),
    },
    { text: "Сверяю цифры и пишу отчёт" },
  ];
}

export function researchReport(order: ResearchOrder): string {
  const { sources, facts } = findings(order);
  const deals = order.usesDeals
    ? "В ваших сделках чаще всего спрашивают о зарплатном проекте"
    : "Сделки из CRM не учтены";
  return `**Исследование: ${order.topic}**\n\n- Клиенты выбирают карту по кешбэку и сроку доставки\n- В регионах карту по-прежнему забирают в отделении\n- ${deals}\n\nИсточников: ${sources}, фактов: ${facts}. Выводы учебные: пробный сервер в интернет не ходит.`;
}

function findings({ topic, usesDeals }: ResearchOrder) {
  const sources = usesDeals ? 9 : 6;
  return { sources, facts: sources + 5 + (topic.length % 5) };
}
