/*
 * Gives the sample bank its agents and returns the libraries that the skill and server routes
 * start with. Virtual users who already have a role in the bank are turned into scripted agents in
 * place; then one more user, the risk analyst, is added with fuller settings. The analyst refers
 * to the sample skill and server by id, so those have to be in the returned library.
 */
import type { AgentSkill, McpServer } from "../../../../client/records/agent.ts";
import { addUser } from "../../accounts/users.ts";
import type { Organisation } from "../../organisation.ts";
import { PEOPLE, sampleId } from "../../sample/facts.ts";
import { BANK_SPACE_ID } from "../../sample/groupScripts.ts";
import { toolId } from "./builtIn.ts";
import type { Libraries } from "./library.ts";
import type { StoredAgent } from "./storedAgent.ts";

export const RISK_ANALYST = { id: sampleId("agent risk analyst"), name: "Аналитик рисков" };

/**
 * Listed in the analyst's skill_ids by its id, and needs the knowledge base tool from the built-in
 * catalogue.
 */
export const BRANCH_SUMMARY: AgentSkill = {
  id: sampleId("skill branch summary"),
  key: "branch-summary",
  title: "Сводка по отделениям",
  description: "Собирает цифры недели и сравнивает с планом",
  when_to_use: "Когда просят итоги недели по одному или нескольким отделениям.",
  prompt_markdown: "1. Найди отчёт о выдаче за неделю.\n2. Сравни каждое отделение с планом.\n3. Начни с отстающих.",
  required_tool_ids: [toolId("velmo-knowledge-base")],
  status: "active",
  scope_type: "space",
};

const BRANCHES: McpServer = {
  id: sampleId("tool server branches"),
  key: "branches",
  title: "Справочник отделений",
  description: "Адреса, часы работы и банкоматы",
  server_url: "https://mcp.severbank.example/branches",
  status: "active",
  scope_type: "space",
};

/**
 * Defaults for the bank's agents, spread first so that a single agent can override them, as the
 * analyst does with creator and visibility.
 */
const OF_THE_BANK = {
  spaceId: BANK_SPACE_ID,
  creatorId: PEOPLE.pavel.id,
  visibility: "space_public",
  status: "active",
} satisfies Partial<StoredAgent>;

/** The bank's scripted assistants become its agents, and get a colleague whom Марина has made. */
export function addSampleAgents(organisation: Organisation): Libraries {
  const bank = organisation.spaces.get(BANK_SPACE_ID);
  // Without the bank nobody is changed or added, and no space has a library of its own.
  if (!bank) return new Map();
  // A virtual user who has no role in the bank is left as it is.
  for (const user of organisation.users.values().filter(({ id, isVirtual }) => isVirtual && bank.roles.has(id))) {
    const prompt = `Ты ${user.firstName}, AI-агент **Северного банка**. Отвечай коротко: сначала вывод, потом цифры.`;
    // Each user gets an agent object of its own, with its first name in the prompt; isScripted
    // marks that its answers come from a script.
    user.agent = { ...OF_THE_BANK, isScripted: true, settings: { prompt, trigger_mode: "mentioned_only" } };
  }
  // The analyst is private, so an ordinary member of the bank finds it only when listed in
  // discoverable_by_user_ids; its creator and the space's managers find it anyway. It is not
  // marked as scripted.
  addUser(organisation, {
    id: RISK_ANALYST.id,
    firstName: RISK_ANALYST.name,
    isVirtual: true,
    agent: {
      ...OF_THE_BANK,
      creatorId: PEOPLE.marina.id,
      visibility: "private",
      settings: {
        prompt:
          "Ты оцениваешь риски запуска карты **«Север»**.\n\n- Называй вероятность и цену каждого риска.\n- Цифры бери только из базы знаний и указывай источник.\n- Никогда не спрашивай номер карты и коды из сообщений.",
        greeting_message: "Здравствуйте! Я оцениваю риски запуска. Какое решение разберём?",
        trigger_mode: "mentioned_only",
        model_tier: "medium",
        skill_ids: [BRANCH_SUMMARY.id],
        mcp_server_ids: [BRANCHES.id],
        tool_attachments: [{ tool_id: toolId("velmo-knowledge-base"), config: { customer_id: "severbank" } }],
        discoverable_by_user_ids: [PEOPLE.pavel.id, PEOPLE.marina.id, PEOPLE.aliya.id],
      },
    },
  });
  // Copies go into the library because saving a PATCH writes into the stored object; without them
  // an edit would alter the constants above.
  return new Map([[BANK_SPACE_ID, { skills: [{ ...BRANCH_SUMMARY }], servers: [{ ...BRANCHES }] }]]);
}
