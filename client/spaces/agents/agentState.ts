import type { AgentCapabilities, AgentController, BotDefinition, VirtualUser } from "../../records/agent.ts";
import { defineSlice } from "../../runtime/slice.ts";

/** Capabilities with every list present. */
export type Capabilities = AgentCapabilities & Required<Pick<AgentCapabilities, "skills" | "tools" | "mcp_servers">>;

export interface SpaceAgents {
  readonly virtualUsers: readonly VirtualUser[];
  readonly botDefinitions: readonly BotDefinition[];
  readonly agentControllers: readonly AgentController[];
  readonly capabilities: Capabilities;
}

/** A space is absent until its agents have been read. */
export const spaceAgents = defineSlice("spaceAgents", "account", () => ({
  bySpace: new Map() as ReadonlyMap<string, SpaceAgents>,
}));
