import { apiGetAgentCapabilities } from "../../core/endpoints/agentCapabilities.ts";
import { apiListAgentControllers, apiListBots, apiListVirtualUsers } from "../../core/endpoints/agents.ts";
import type { AgentCapabilities } from "../../records/agent.ts";
import { defineResource, type AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin } from "../../session/login.ts";
import { spaceAgents, type Capabilities } from "./agentState.ts";

/** Reads are numbered as they begin; `stored` has the number of the one that each space shows. */
const reads = defineResource("spaceAgentReads", "account", () => ({ begun: 0, stored: new Map<string, number>() }));

function emptyAgentSkillSet(sent: AgentCapabilities): Capabilities {
  return { ...sent, skills: listOf(sent.skills), tools: listOf(sent.tools), mcp_servers: listOf(sent.mcp_servers) };
}

/** Rejects when any of its requests fails. A slow answer never replaces that of a later read. */
export async function loadSpaceAgentsSection(app: AppRuntime, spaceId: string): Promise<void> {
  const login = currentLogin(app);
  if (!login) return;
  const order = app.resource(reads);
  const number = ++order.begun;
  const [{ virtual_users }, { bots }, capabilities, { controllers }] = await Promise.all([
    apiListVirtualUsers(login.accessToken, spaceId),
    apiListBots(login.accessToken),
    apiGetAgentCapabilities(login.accessToken, spaceId),
    apiListAgentControllers(login.accessToken),
  ]);
  if (!login.isCurrent() || number < (order.stored.get(spaceId) ?? 0)) return;
  order.stored.set(spaceId, number);
  app.slice(spaceAgents).set(({ bySpace }) => ({
    bySpace: new Map(bySpace).set(spaceId, {
      virtualUsers: listOf(virtual_users),
      botDefinitions: listOf(bots),
      agentControllers: listOf(controllers),
      capabilities: emptyAgentSkillSet(capabilities),
    }),
  }));
}

function listOf<T>(sent: T[] | undefined): T[] {
  return Array.isArray(sent) ? sent : [];
}
