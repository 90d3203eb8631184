import type { GroupMember, MemberPage } from "../../records/conversation.ts";
import { defineResource } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";

/** Members of the open group that the composer offers after an at sign. */
export const mentionState = defineSlice("mentionState", "account", () => ({
  mentionCandidates: [] as readonly GroupMember[],
  /** The size of the whole group, whatever is being searched for. */
  mentionMemberCount: 0,
  mentionCandidatesCursor: "",
  mentionCandidatesLoading: false,
  mentionCandidatesLoadingMore: false,
  mentionCandidatesError: "",
  /** Members met since the chat was opened, to name whoever types or streams an answer. */
  knownMembers: new Map() as ReadonlyMap<string, GroupMember>,
}));

/** The first members of groups that were open lately: whoever goes to and fro between chats need not ask each time. */
export const recentMembers = defineResource("recentMembers", "account", () => new Map<string, RecentMembers>());

interface RecentMembers extends MemberPage {
  readonly readAt: number;
}
