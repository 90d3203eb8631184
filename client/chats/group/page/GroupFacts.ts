import type { ConversationSummary, GroupMember } from "../../../records/conversation.ts";
import type { GroupRights } from "../groupRights.ts";

/** What the parts of a group's page know of it. */
export interface GroupFacts {
  /** As the chat list has it, which hears of a change before the page has read the members again. */
  readonly chat: ConversationSummary;
  readonly members: readonly GroupMember[];
  readonly memberCount: number;
  readonly rights: GroupRights;
  readonly busy: boolean;
}
