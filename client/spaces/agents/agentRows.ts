import type { VirtualUser } from "../../records/agent.ts";
import { matching } from "../members/memberRules.ts";
import { virtualUserDisplayName } from "./agentLabels.ts";

const collator = new Intl.Collator("ru");

/** By name. The search runs over names, the id and the stored codes of visibility and status. */
export function shownAgents(agents: readonly VirtualUser[], query: string): VirtualUser[] {
  const nameOf = (agent: VirtualUser) => virtualUserDisplayName(agent).toLowerCase();
  return matching(agents, query, ({ virtual_user: { user, user_id, visibility_mode, lifecycle_status } }) => [
    user?.display_name,
    user?.first_name,
    user?.last_name,
    user_id,
    visibility_mode,
    lifecycle_status,
  ]).toSorted((one, other) => collator.compare(nameOf(one), nameOf(other)));
}

export function canManageAgent(agent: VirtualUser, me: { isManager: boolean; userId: string }): boolean {
  return me.isManager || agent.virtual_user.creator_user_id === me.userId;
}
