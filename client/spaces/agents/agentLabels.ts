import type { AgentController, AgentSkill, AgentTool, VirtualUser } from "../../records/agent.ts";
import { spaceMemberName } from "../members/memberRules.ts";

type Texts = Readonly<Record<string, string | undefined>>;

const lifecycleLabels: Texts = { active: "Активен", disabled: "Выключен", setup_failed: "Ошибка настройки" };

const visibilityLabels: Texts = {
  private: "Приватный",
  space_public: "Публичный в пространстве",
  global_public: "Публичный для всех",
};

const skillActionLabels: Texts = {
  "web-search": "Искать в интернете",
  "google-calendar": "Работать с Google Calendar",
  "yandex-calendar": "Работать с Яндекс Календарём",
  "apple-calendar": "Работать с Apple Calendar",
  "bitrix24-calendar": "Работать с календарём Bitrix24",
  "bitrix24-task": "Работать с задачами Bitrix24",
  "bitrix24-funnel": "Работать с воронкой Bitrix24",
  youtrack: "Работать с YouTrack",
  "headhunter-resume-search": "Искать резюме в HeadHunter",
  "healthy-lifestyle-consultation": "Консультации по здоровому образу жизни",
  "velmo-knowledge-base": "Искать в базе знаний Велмо",
};

const internalToolLabels: Texts = {
  "web-search": "Поиск в интернете",
  "google-calendar": "Google Calendar",
  "yandex-calendar": "Яндекс Календарь",
  "apple-calendar": "Apple Calendar",
  "bitrix24-calendar": "Календарь Bitrix24",
  "bitrix24-task": "Задачи Bitrix24",
  "bitrix24-funnel": "Воронка Bitrix24",
  youtrack: "YouTrack",
  "headhunter-resume-search": "HeadHunter",
  "healthy-lifestyle-consultation": "Консультации по ЗОЖ",
  "velmo-knowledge-base": "База знаний Велмо",
};

const skillDescriptions: Texts = {
  "web-search": "Поиск в интернете, если нужны свежие знания или если об этом просит пользователь.",
  "google-calendar": "Проверка расписания, поиск событий и создание встреч в Google Calendar.",
  "yandex-calendar": "Проверка расписания, поиск событий и создание встреч в Яндекс Календаре.",
  "apple-calendar": "Проверка расписания, поиск событий и создание встреч в Apple Calendar.",
  "bitrix24-calendar": "Календарь Bitrix24 текущего пользователя в рамках этого агента.",
  "bitrix24-task": "Задачи Bitrix24 текущего пользователя в рамках этого агента.",
  "bitrix24-funnel": "Лиды и сделки Bitrix24 текущего пользователя в рамках этого агента.",
  youtrack: "Поиск, создание, обновление и комментирование задач YouTrack.",
  "headhunter-resume-search": "Поиск и анализ резюме HeadHunter под описание вакансии без открытия контактов.",
  "healthy-lifestyle-consultation": "Общие консультации про ЗОЖ, питание, сон, активность и профилактику.",
  "velmo-knowledge-base": "Поиск релевантного контекста в настроенной базе знаний Велмо.",
};

const internalToolDescriptions: Texts = {
  "google-calendar": "Доступ к событиям и операциям календаря Google для текущего пользователя.",
  "yandex-calendar": "Доступ к событиям и операциям Яндекс Календаря для текущего пользователя.",
  "apple-calendar": "Доступ к событиям и операциям Apple Calendar для текущего пользователя.",
  "bitrix24-calendar": "Доступ к календарю Bitrix24 текущего пользователя для этого агента.",
  "bitrix24-task": "Доступ к задачам Bitrix24 текущего пользователя для этого агента.",
  "bitrix24-funnel": "Доступ к лидам и сделкам Bitrix24 текущего пользователя для этого агента.",
  youtrack: "Доступ к задачам YouTrack через URL и permanent token этого агента.",
  "headhunter-resume-search": "Поиск резюме HeadHunter через OAuth-подключение пользователя без открытия контактов.",
  "healthy-lifestyle-consultation": "Специализированный сервис для общих консультаций по здоровому образу жизни.",
  "velmo-knowledge-base": "Поиск по базе знаний Велмо с customer_id и фильтрами, настроенными на агенте.",
};

const requiredToolLabels: Texts = {
  "web-search": "Поиск в интернете",
  "healthy-lifestyle-consultation": "Консультации по ЗОЖ",
  "velmo-knowledge-base": "База знаний Велмо",
};

export function isBuiltIn({ scope_type }: { scope_type?: string }): boolean {
  return scope_type === "internal";
}

export function isWebSearchTool({ key }: { key: string }): boolean {
  return key === "web-search";
}

export function agentControllerLabel({ key, title }: AgentController): string {
  return key === "basic_assistant" ? "Базовый ИИ-агент" : title || key;
}

export function effectiveLifecycleStatus({ enabled, virtual_user }: VirtualUser) {
  return enabled === false ? "disabled" : virtual_user.lifecycle_status;
}

export function agentLifecycleLabel(status: string): string {
  return textOf(lifecycleLabels, status) ?? status;
}

export function agentVisibilityLabel(mode: string): string {
  return textOf(visibilityLabels, mode) ?? mode;
}

export function agentSkillLabel(skill: AgentSkill): string {
  return textOf(skillActionLabels, skill.key) ?? skill.title;
}

export function agentSkillDescription(skill: AgentSkill): string {
  return textOf(skillDescriptions, skill.key) || skill.description || skill.when_to_use || "Навык пространства";
}

export function agentToolLabel(tool: AgentTool): string {
  return (isBuiltIn(tool) && textOf(internalToolLabels, tool.key)) || tool.title;
}

export function agentToolDescription(tool: AgentTool): string | undefined {
  return (isBuiltIn(tool) && textOf(internalToolDescriptions, tool.key)) || tool.description || tool.execution_type;
}

/** A tool as the skill editor names it. */
export function spaceSkillLabel(tool: AgentTool): string {
  return textOf(requiredToolLabels, tool.key) ?? tool.title;
}

export function virtualUserDisplayName({ virtual_user }: VirtualUser): string {
  return spaceMemberName(virtual_user);
}

/** Keys are free texts, and "constructor" is one. */
function textOf(texts: Texts, key: string): string | undefined {
  return Object.hasOwn(texts, key) ? texts[key] : undefined;
}
