import type { AgentLifecycleStatus, AgentVisibilityMode, VirtualUser } from "../../../../client/records/agent.ts";
import type { Organisation, User } from "../../organisation.ts";

/** Everything here is told to whoever may find the agent, so no secret belongs in it. */
export type AgentSettings = Omit<VirtualUser, "virtual_user" | "enabled" | "current_bitrix_connection">;

export interface StoredAgent {
  spaceId: string;
  creatorId: string;
  visibility: AgentVisibilityMode;
  status: AgentLifecycleStatus;
  settings: AgentSettings;
  /** Of a bot's token, which is not kept itself. */
  tokenHash?: string;
  /** Its answers come from a script of its own. */
  isScripted?: boolean;
}

export type AgentUser = User & { agent: StoredAgent };

export function isAgent(user: User | undefined): user is AgentUser {
  return user?.agent !== undefined;
}

export function agentsOf(organisation: Organisation, spaceId: string): AgentUser[] {
  return [...organisation.users.values()].filter(isAgent).filter(({ agent }) => agent.spaceId === spaceId);
}

/** True for everybody who is no agent. */
export function isAgentActive({ agent }: User): boolean {
  return !agent || agent.status === "active";
}

export function canManageAgent(organisation: Organisation, viewer: User, { agent }: AgentUser): boolean {
  const role = organisation.spaces.get(agent.spaceId)?.roles.get(viewer.id);
  return role !== undefined && (role !== "member" || agent.creatorId === viewer.id);
}

/** True for everybody who is no agent. */
export function canFindAgent(organisation: Organisation, viewer: User, user: User): boolean {
  if (!isAgent(user)) return true;
  const { spaceId, visibility, settings } = user.agent;
  const space = organisation.spaces.get(spaceId);
  if (space && visibility === "global_public") return true;
  if (!space?.roles.has(viewer.id)) return false;
  const isChosen = settings.discoverable_by_user_ids?.includes(viewer.id) ?? false;
  return visibility === "space_public" || isChosen || canManageAgent(organisation, viewer, user);
}
