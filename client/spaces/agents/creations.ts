import {
  apiCreateAgentMcpServer,
  apiCreateAgentSkill,
  apiGetAgentCapabilities,
  apiUpdateAgentMcpServer,
  apiUpdateAgentSkill,
  type AgentSkillInput,
  type McpServerInput,
} from "../../core/endpoints/agentCapabilities.ts";
import {
  apiCreateVirtualUser,
  apiListVirtualUsers,
  apiUpdateVirtualUser,
  type VirtualUserInput,
} from "../../core/endpoints/agents.ts";
import type { VirtualUser } from "../../records/agent.ts";
import type { Creation, Listed } from "../../core/requests/createOnce.ts";
import { isBuiltIn, virtualUserDisplayName } from "./agentLabels.ts";

// One that is found made is saved once more, since its form may have been changed after the request that made it.

/** A bot's token comes only in the answer to the request that made it. */
export interface MadeAgent {
  readonly agent: VirtualUser;
  readonly botToken?: string;
}

export function agentCreation(
  token: string,
  { spaceId, userId }: { spaceId: string; userId: string },
  input: VirtualUserInput,
  before: readonly VirtualUser[],
): Creation<MadeAgent, Listed & { agent: VirtualUser }> {
  // The controller is fixed at creation, so an agent with another one cannot become the one that is wanted.
  const candidates = (agents: readonly VirtualUser[] = []) =>
    agents
      .filter(({ virtual_user }) => virtual_user.creator_user_id === userId)
      .filter(({ virtual_user }) => (virtual_user.controller_key || "basic_assistant") === input.controllerKey)
      .map((agent) => ({ id: agent.virtual_user.user_id, title: virtualUserDisplayName(agent), agent }));
  return {
    title: input.displayTitle ?? "",
    before: candidates(before),
    async create() {
      const { credential, ...agent } = await apiCreateVirtualUser(token, spaceId, input);
      return { agent, botToken: agent.telegram && credential?.token };
    },
    list: async () => candidates((await apiListVirtualUsers(token, spaceId)).virtual_users),
    adopt: ({ id, agent }) => apiUpdateVirtualUser(token, id, input).then(() => ({ agent })),
  };
}

export function skillCreation(
  token: string,
  spaceId: string,
  input: AgentSkillInput,
  before: readonly Listed[],
): Creation<unknown> {
  return {
    title: input.title ?? "",
    before,
    create: () => apiCreateAgentSkill(token, spaceId, input),
    list: () => listOwn(token, spaceId, "skills"),
    adopt: ({ id }) => apiUpdateAgentSkill(token, spaceId, id, input),
  };
}

export function toolServerCreation(
  token: string,
  spaceId: string,
  input: McpServerInput,
  before: readonly Listed[],
): Creation<unknown> {
  return {
    title: input.title ?? "",
    before,
    create: () => apiCreateAgentMcpServer(token, spaceId, input),
    list: () => listOwn(token, spaceId, "mcp_servers"),
    adopt: ({ id }) => apiUpdateAgentMcpServer(token, spaceId, id, input),
  };
}

async function listOwn(token: string, spaceId: string, kind: "skills" | "mcp_servers"): Promise<Listed[]> {
  const capabilities = await apiGetAgentCapabilities(token, spaceId);
  return (capabilities[kind] ?? []).filter((one) => !isBuiltIn(one));
}
