import { queryMatcher } from "../../conversations/display/layoutTolerantQuery.ts";
import type { VirtualUser } from "../../records/agent.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import { effectiveLifecycleStatus, virtualUserDisplayName } from "../agents/agentLabels.ts";

export interface FolderAgentOption {
  readonly id: string;
  readonly label: string;
  readonly isPrivate: boolean;
  readonly user: VirtualUser["virtual_user"]["user"];
}

/** The working agents that the folder doesn't hold yet, by name. */
export function folderAgentCandidates(
  agents: readonly VirtualUser[],
  folderChats: readonly ConversationSummary[],
  query: string,
): FolderAgentOption[] {
  const links = folderChats.filter((chat) => chat.space_link_kind === "target_user");
  const linkedIds = new Set(links.map((link) => link.open_target_user_id || link.peer_user_id));
  const matches = queryMatcher(query);
  return agents
    .filter((agent) => effectiveLifecycleStatus(agent) === "active")
    .map((agent) => {
      const { user_id: id, user, visibility_mode } = agent.virtual_user;
      return { id, user, label: virtualUserDisplayName(agent), isPrivate: visibility_mode === "private" };
    })
    .filter(({ id, label }) => !linkedIds.has(id) && matches(label))
    .sort((a, b) => a.label.localeCompare(b.label, "ru"));
}
