/*
 * Holds the fixed catalogue that agents in every space can draw on: the kinds of controller, the
 * tools, the skills and one tool server. The table of texts is the source of the rest: tools are
 * mapped from its rows and skills from the tools, so a new row brings both a tool and a skill.
 */
import type { AgentController, AgentSkill, AgentTool, McpServer } from "../../../../client/records/agent.ts";
import { sampleId } from "../../sample/facts.ts";

export const BOT_CONTROLLER = "telegram_bot";

const ASSISTING = {
  prompt: true,
  model_tier: true,
  greeting_message: true,
  skills: true,
  tools: true,
  mcp_servers: true,
  show_work_progress: true,
  show_thinking: true,
  send_memo_with_messages: true,
};

/**
 * The two assistants share the switches of ASSISTING and each adds one of its own; the bot
 * declares none.
 */
export const CONTROLLERS: AgentController[] = [
  {
    key: "basic_assistant",
    title: "Базовый ИИ-агент",
    status: "active",
    capabilities: { ...ASSISTING, human_in_loop: true },
  },
  {
    key: "universal_assistant_v2",
    title: "Универсальный ассистент",
    status: "active",
    capabilities: { ...ASSISTING, deep_research: true },
  },
  { key: BOT_CONTROLLER, title: "Telegram bot", status: "active", capabilities: {} },
];

const TEXTS = {
  "web-search": ["Поиск в интернете", "Ищет в открытых источниках"],
  "velmo-knowledge-base": ["База знаний Велмо", "Ищет в регламентах и отчётах организации"],
  "yandex-calendar": ["Яндекс Календарь", "Читает расписание и создаёт встречи"],
  "bitrix24-task": ["Задачи Bitrix24", "Находит и ставит задачи"],
  "bitrix24-funnel": ["Воронка Bitrix24", "Читает лиды и сделки"],
  youtrack: ["YouTrack", "Находит, создаёт и комментирует задачи"],
} as const;

/**
 * Builds the same label as TOOLS does below, so the two must change together, or sample agents
 * would point at tools that are not in the list.
 */
export const toolId = (key: keyof typeof TEXTS) => sampleId(`tool ${key}`);

/**
 * Dashes turn into underscores in the execution type: web-search gives server_web_search.
 */
export const TOOLS: AgentTool[] = Object.entries(TEXTS).map(([key, [title, description]]) => ({
  id: sampleId(`tool ${key}`),
  key,
  title,
  description,
  execution_type: `server_${key.replaceAll("-", "_")}`,
  scope_type: "internal",
}));

/** One for each tool. */
export const SKILLS: AgentSkill[] = TOOLS.map(({ id, key, title }) => ({
  id: sampleId(`skill ${key}`),
  key,
  title,
  required_tool_ids: [id],
  status: "active",
  scope_type: "internal",
}));

export const SERVERS: McpServer[] = [
  {
    id: sampleId("tool server documents"),
    key: "documents",
    title: "Документы",
    server_url: "https://mcp.velmo.example/documents",
    status: "active",
    scope_type: "internal",
  },
];
