import type { AgentCapabilities, AgentSkill, McpServer } from "../../records/agent.ts";
import { apiRequest } from "../requests/apiRequest.ts";
import { route } from "./wire.ts";

export interface AgentSkillInput {
  key?: string;
  title?: string;
  description?: string;
  whenToUse?: string;
  promptMarkdown?: string;
  requiredToolIds?: readonly string[];
  status?: AgentSkill["status"];
}

export interface McpServerInput {
  key?: string;
  title?: string;
  description?: string;
  serverUrl?: string;
  config?: McpServer["config"];
  status?: McpServer["status"];
}

export function apiGetAgentCapabilities(token: string, spaceId: string) {
  return apiRequest<AgentCapabilities>(route`/v1/agent-capabilities?space_id=${spaceId}`, { token });
}

export function apiCreateAgentSkill(token: string, spaceId: string, skill: AgentSkillInput) {
  return apiRequest(route`/v1/spaces/${spaceId}/agent-skills`, { method: "POST", token, body: skillFields(skill) });
}

export function apiUpdateAgentSkill(token: string, spaceId: string, skillId: string, skill: AgentSkillInput) {
  const path = route`/v1/spaces/${spaceId}/agent-skills/${skillId}`;
  return apiRequest(path, { method: "PATCH", token, body: skillFields(skill) });
}

export function apiSuggestAgentSkill(token: string, spaceId: string, { title }: { title: string }) {
  return apiRequest<Pick<AgentSkill, "description" | "when_to_use" | "prompt_markdown">>(
    route`/v1/agent-skills/suggestions?space_id=${spaceId}`,
    { method: "POST", token, body: { title } },
  );
}

export function apiCreateAgentMcpServer(token: string, spaceId: string, server: McpServerInput) {
  const path = route`/v1/spaces/${spaceId}/agent-mcp-servers`;
  return apiRequest(path, { method: "POST", token, body: serverFields(server) });
}

export function apiUpdateAgentMcpServer(token: string, spaceId: string, serverId: string, server: McpServerInput) {
  const path = route`/v1/spaces/${spaceId}/agent-mcp-servers/${serverId}`;
  return apiRequest(path, { method: "PATCH", token, body: serverFields(server) });
}

function skillFields({ key, title, description, whenToUse, promptMarkdown, requiredToolIds, status }: AgentSkillInput) {
  return {
    key,
    title,
    description,
    when_to_use: whenToUse,
    prompt_markdown: promptMarkdown,
    required_tool_ids: requiredToolIds,
    status,
  };
}

function serverFields({ key, title, description, serverUrl, config, status }: McpServerInput) {
  return { key, title, description, server_url: serverUrl, config, status };
}
