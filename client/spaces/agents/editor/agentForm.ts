import type { VirtualUserInput } from "../../../core/endpoints/agents.ts";
import type {
  AgentController,
  AgentLifecycleStatus,
  AgentModelTier,
  AgentSkill,
  AgentTool,
  AgentTriggerMode,
  AgentVisibilityMode,
  ResearchBudget,
  ResearchMode,
  ResearchProfile,
  VirtualUser,
} from "../../../records/agent.ts";
import { effectiveLifecycleStatus, virtualUserDisplayName } from "../agentLabels.ts";
import type { Capabilities } from "../agentState.ts";
import type { useSave } from "../useSave.ts";
import {
  buildKnowledgeBaseToolAttachment,
  buildYouTrackToolAttachment,
  isKnowledgeBaseTool,
  isYouTrackTool,
  toolAttachmentFormState,
  type ToolAttachmentForms,
} from "./integrations.ts";

export interface AgentForm {
  readonly title: string;
  readonly controllerKey: string;
  readonly lifecycleStatus: AgentLifecycleStatus;
  readonly visibilityMode: AgentVisibilityMode;
  readonly discoverableByUserIds: readonly string[];
  readonly prompt: string;
  readonly greetingMessage: string;
  readonly skillIds: readonly string[];
  /** Chosen by hand, without those that the skills bring. */
  readonly toolIds: readonly string[];
  readonly mcpServerIds: readonly string[];
  readonly toolForms: ToolAttachmentForms;
  readonly triggerMode: AgentTriggerMode;
  readonly modelTier: AgentModelTier;
  readonly researchMode: ResearchMode;
  readonly researchProfile: ResearchProfile;
  readonly researchBudget: ResearchBudget;
  readonly humanInLoopEnabled: boolean;
  readonly humanInLoopMessage: string;
  readonly sendMemoWithMessages: boolean;
  readonly showWorkProgress: boolean;
  readonly showThinking: boolean;
  readonly bitrixPortal: string;
  readonly bitrixClientId: string;
  readonly bitrixClientSecret: string;
  readonly telegramUsername: string;
  readonly telegramPrivacy: boolean;
}

export type AgentCapabilityGate =
  | "skills"
  | "tools"
  | "mcp_servers"
  | "human_in_loop"
  | "show_work_progress"
  | "show_thinking"
  | "send_memo_with_messages"
  | "deep_research";

/** Whether the agent's controller can do this. */
export type Allows = (gate: AgentCapabilityGate) => boolean;

/** What every part of the editor is given. */
export interface AgentFormProps {
  form: AgentForm;
  edit(fields: Partial<AgentForm>): void;
  /** While saving, or for somebody who may only look. */
  locked: boolean;
  refusalAt: ReturnType<typeof useSave>["refusalAt"];
}

export const DEFAULT_HUMAN_HANDOFF_MESSAGE = "Перевожу на оператора, ожидайте...";

const BASIC_CONTROLLER: AgentController = {
  key: "basic_assistant",
  title: "Базовый ИИ-агент",
  status: "active",
  capabilities: {
    skills: true,
    tools: true,
    mcp_servers: true,
    human_in_loop: true,
    show_work_progress: true,
    show_thinking: true,
    send_memo_with_messages: true,
  },
};

export function offeredControllers(listed: readonly AgentController[]): readonly AgentController[] {
  return listed.length > 0 ? listed : [BASIC_CONTROLLER];
}

export function gatesOf(controllers: readonly AgentController[], controllerKey: string): Allows {
  const controller = controllers.find(({ key }) => key === controllerKey) ?? controllers[0];
  return (gate) => controller?.capabilities?.[gate] === true;
}

export function isBot({ controllerKey }: AgentForm): boolean {
  return controllerKey === "telegram_bot";
}

export function isValidBotName(name: string): boolean {
  return /^[a-z]\w{1,28}bot$/i.test(name);
}

/** Without an agent, the form of a new one. */
export function loadVirtualUserIntoForm(agent: VirtualUser | undefined, capabilities: Capabilities): AgentForm {
  const skillIds = agent?.skill_ids ?? [];
  const required = requiredTools(skillIds, capabilities);
  return {
    title: agent ? virtualUserDisplayName(agent) : "",
    controllerKey: agent?.virtual_user.controller_key || BASIC_CONTROLLER.key,
    lifecycleStatus: agent ? effectiveLifecycleStatus(agent) : "active",
    visibilityMode: agent?.virtual_user.visibility_mode ?? "space_public",
    discoverableByUserIds: agent?.discoverable_by_user_ids ?? [],
    prompt: agent?.prompt ?? "",
    greetingMessage: agent?.greeting_message ?? "",
    skillIds,
    toolIds: (agent?.tool_ids ?? []).filter((id) => !required.has(id)),
    mcpServerIds: (agent?.mcp_server_ids ?? []).filter((id) => capabilities.mcp_servers.some((one) => one.id === id)),
    toolForms: agent ? toolAttachmentFormState(agent) : {},
    triggerMode: agent?.trigger_mode ?? "every_message",
    modelTier: agent?.model_tier ?? "default",
    researchMode: agent?.research_mode ?? "auto",
    researchProfile: agent?.research_profile ?? "auto",
    researchBudget: agent?.research_budget ?? "standard",
    humanInLoopEnabled: agent?.human_in_loop_enabled === true,
    humanInLoopMessage: agent?.human_in_loop_message ?? DEFAULT_HUMAN_HANDOFF_MESSAGE,
    sendMemoWithMessages: !agent || agent.send_memo_with_messages === true,
    showWorkProgress: agent?.show_work_progress !== false,
    showThinking: agent?.show_thinking !== false,
    bitrixPortal: agent?.bitrix_app_settings?.portal ?? "",
    bitrixClientId: agent?.bitrix_app_settings?.client_id ?? "",
    bitrixClientSecret: "",
    telegramUsername: agent?.telegram?.username ?? "",
    telegramPrivacy: agent?.telegram?.privacy ?? true,
  };
}

/** A controller, with the settings that it works best with. */
export function controllerChoice(controllerKey: string): Partial<AgentForm> {
  if (controllerKey !== "universal_assistant_v2") return { controllerKey };
  return {
    controllerKey,
    modelTier: "large",
    researchMode: "auto",
    researchProfile: "auto",
    researchBudget: "standard",
    showWorkProgress: true,
    showThinking: false,
  };
}

/** The form as it is shown and saved: what the controller cannot do is off. */
export function withinGates(form: AgentForm, allows: Allows): AgentForm {
  return {
    ...form,
    ...(!allows("skills") && { skillIds: [] }),
    ...(!allows("tools") && { toolIds: [], toolForms: {} }),
    ...(!allows("mcp_servers") && { mcpServerIds: [] }),
    ...(!allows("deep_research") && { researchMode: "never", researchProfile: "auto", researchBudget: "standard" }),
    humanInLoopEnabled: form.humanInLoopEnabled && allows("human_in_loop"),
    sendMemoWithMessages: form.sendMemoWithMessages && allows("send_memo_with_messages"),
    showWorkProgress: form.showWorkProgress && allows("show_work_progress"),
    showThinking: form.showThinking && allows("show_thinking"),
  };
}

/** By tool id, the chosen skills that require it. */
export function requiredTools(skillIds: readonly string[], { skills }: Capabilities): Map<string, AgentSkill[]> {
  const required = new Map<string, AgentSkill[]>();
  for (const skill of skills.filter(({ id }) => skillIds.includes(id))) {
    for (const id of skill.required_tool_ids ?? []) required.set(id, [...(required.get(id) ?? []), skill]);
  }
  return required;
}

/** The tools chosen by hand, then those that the skills bring. */
export function effectiveTools({ toolIds, skillIds }: AgentForm, capabilities: Capabilities): AgentTool[] {
  const ids = new Set([...toolIds, ...requiredTools(skillIds, capabilities).keys()]);
  return [...ids].flatMap((id) => capabilities.tools.find((tool) => tool.id === id) ?? []);
}

export function virtualUserInput(typed: AgentForm, capabilities: Capabilities, allows: Allows): VirtualUserInput {
  const form = withinGates(typed, allows);
  const tools = allows("tools") ? effectiveTools(form, capabilities) : [];
  return {
    botDefinitionKey: "ai-agent",
    displayTitle: form.title.trim(),
    controllerKey: form.controllerKey,
    ...(isBot(form) && { telegramUsername: form.telegramUsername.trim(), telegramPrivacy: form.telegramPrivacy }),
    visibilityMode: form.visibilityMode,
    discoverableByUserIds: form.visibilityMode === "private" ? form.discoverableByUserIds : [],
    prompt: form.prompt.trim(),
    greetingMessage: form.greetingMessage.trim(),
    // What was chosen before it was deleted shows no more, and would have the whole form refused.
    skillIds: knownAmong(form.skillIds, capabilities.skills),
    toolIds: knownAmong(form.toolIds, capabilities.tools),
    mcpServerIds: knownAmong(form.mcpServerIds, capabilities.mcp_servers),
    tools: tools.map(({ key }) => key),
    mcpServers: capabilities.mcp_servers
      .filter(({ id }) => form.mcpServerIds.includes(id))
      .map((one) => one.server_url),
    toolAttachments: tools.flatMap((tool) => attachmentOf(tool, form.toolForms) ?? []),
    bitrixAppSettings: {
      portal: form.bitrixPortal.trim(),
      client_id: form.bitrixClientId.trim(),
      client_secret: form.bitrixClientSecret.trim(),
      clear_client_secret: false,
    },
    triggerMode: form.triggerMode,
    modelTier: form.modelTier,
    researchMode: form.researchMode,
    researchProfile: form.researchProfile,
    researchBudget: form.researchBudget,
    humanInLoopEnabled: form.humanInLoopEnabled,
    humanInLoopMessage: form.humanInLoopMessage.trim(),
    sendMemoWithMessages: form.sendMemoWithMessages,
    showWorkProgress: form.showWorkProgress,
    showThinking: form.showThinking,
    // A failed setup is the server's verdict: it stands until the switch is turned.
    lifecycleStatus: form.lifecycleStatus === "setup_failed" ? undefined : form.lifecycleStatus,
  };
}

function knownAmong(ids: readonly string[], known: readonly { readonly id: string }[]): string[] {
  return ids.filter((id) => known.some((one) => one.id === id));
}

function attachmentOf(tool: AgentTool, forms: ToolAttachmentForms) {
  const form = forms[tool.id];
  if (form && isYouTrackTool(tool)) return buildYouTrackToolAttachment(tool.id, form);
  return form && isKnowledgeBaseTool(tool) ? buildKnowledgeBaseToolAttachment(tool.id, form) : undefined;
}
