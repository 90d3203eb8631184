import type {
  AgentController,
  AgentLifecycleStatus,
  AgentModelTier,
  AgentTriggerMode,
  AgentVisibilityMode,
  BotDefinition,
  ResearchBudget,
  ResearchMode,
  ResearchProfile,
  VirtualUser,
} from "../../records/agent.ts";
import type { JsonRecord } from "../../records/json.ts";
import { apiRequest } from "../requests/apiRequest.ts";
import { route } from "./wire.ts";

export interface AgentCredential {
  /** Names a stored secret that is to stay. */
  credential_id?: string;
  provider?: string;
  auth_mode?: string;
  label?: string;
  metadata?: JsonRecord;
  secret_values?: Record<string, string>;
}

export interface AgentToolAttachment {
  tool_id: string;
  config?: JsonRecord;
  credential?: AgentCredential;
}

export interface VirtualUserInput {
  /** Read on creation only. */
  botDefinitionKey?: string;
  displayTitle?: string;
  controllerKey?: string;
  telegramUsername?: string;
  telegramPrivacy?: boolean;
  visibilityMode?: AgentVisibilityMode;
  discoverableByUserIds?: readonly string[];
  prompt?: string;
  skillIds?: readonly string[];
  toolIds?: readonly string[];
  mcpServerIds?: readonly string[];
  tools?: readonly string[];
  mcpServers?: readonly string[];
  toolAttachments?: readonly AgentToolAttachment[];
  mcpServerAttachments?: readonly { mcp_server_id: string; config?: JsonRecord; credential?: AgentCredential }[];
  bitrixAppSettings?: { portal: string; client_id: string; client_secret: string; clear_client_secret: boolean };
  triggerMode?: AgentTriggerMode;
  modelTier?: AgentModelTier;
  researchMode?: ResearchMode;
  researchProfile?: ResearchProfile;
  researchBudget?: ResearchBudget;
  greetingMessage?: string;
  humanInLoopEnabled?: boolean;
  humanInLoopMessage?: string;
  sendMemoWithMessages?: boolean;
  showWorkProgress?: boolean;
  showThinking?: boolean;
  /** Read on update only. */
  lifecycleStatus?: AgentLifecycleStatus;
}

/** The token of a bot is sent once, when it is made. */
interface IssuedCredential {
  credential?: { token?: string };
}

export function apiListVirtualUsers(token: string, spaceId: string) {
  return apiRequest<{ virtual_users?: VirtualUser[] }>(route`/v1/virtual-users?space_id=${spaceId}`, { token });
}

export function apiCreateVirtualUser(token: string, spaceId: string, agent: VirtualUserInput) {
  return apiRequest<VirtualUser & IssuedCredential>(route`/v1/virtual-users?space_id=${spaceId}`, {
    method: "POST",
    token,
    body: {
      bot_definition_key: agent.botDefinitionKey,
      ...controllerFields(agent),
      display_title: agent.displayTitle,
      ...behaviourFields(agent),
    },
  });
}

export function apiUpdateVirtualUser(token: string, agentId: string, agent: VirtualUserInput) {
  return apiRequest(route`/v1/virtual-users/${agentId}`, {
    method: "PATCH",
    token,
    body: {
      display_title: agent.displayTitle,
      ...controllerFields(agent),
      ...behaviourFields(agent),
      lifecycle_status: agent.lifecycleStatus,
    },
  });
}

export function apiSuggestVirtualUser(token: string, spaceId: string, { displayTitle }: { displayTitle: string }) {
  return apiRequest<Pick<VirtualUser, "prompt" | "greeting_message">>(
    route`/v1/virtual-users/suggestions?space_id=${spaceId}`,
    { method: "POST", token, body: { display_title: displayTitle } },
  );
}

export function apiRotateVirtualUserCredentials(token: string, agentId: string) {
  return apiRequest<IssuedCredential>(route`/v1/virtual-users/${agentId}/credentials/rotate`, {
    method: "POST",
    token,
  });
}

export function apiListBots(token: string) {
  return apiRequest<{ bots?: BotDefinition[] }>("/v1/bots", { token });
}

export function apiListAgentControllers(token: string) {
  return apiRequest<{ controllers?: AgentController[] }>("/v1/agent-controllers", { token });
}

function controllerFields(agent: VirtualUserInput) {
  return {
    controller_key: agent.controllerKey,
    telegram_username: agent.telegramUsername,
    telegram_privacy: agent.telegramPrivacy,
  };
}

function behaviourFields(agent: VirtualUserInput) {
  return {
    visibility_mode: agent.visibilityMode,
    discoverable_by_user_ids: agent.discoverableByUserIds,
    prompt: agent.prompt,
    skill_ids: agent.skillIds,
    tool_ids: agent.toolIds,
    mcp_server_ids: agent.mcpServerIds,
    tools: agent.tools,
    mcp_servers: agent.mcpServers,
    tool_attachments: agent.toolAttachments,
    mcp_server_attachments: agent.mcpServerAttachments,
    bitrix_app_settings: agent.bitrixAppSettings,
    trigger_mode: agent.triggerMode,
    model_tier: agent.modelTier,
    research_mode: agent.researchMode,
    research_profile: agent.researchProfile,
    research_budget: agent.researchBudget,
    greeting_message: agent.greetingMessage,
    human_in_loop_enabled: agent.humanInLoopEnabled,
    human_in_loop_message: agent.humanInLoopMessage,
    send_memo_with_messages: agent.sendMemoWithMessages,
    show_work_progress: agent.showWorkProgress,
    show_thinking: agent.showThinking,
  };
}
