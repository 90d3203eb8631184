import { mergeConversationSummary } from "../conversations/list/summaryMerge.ts";
import type { ConversationSummary } from "../records/conversation.ts";
import type { SpaceGroupEntry, SpaceSnapshot } from "../records/space.ts";

/** What has happened to groups, by their ids; `null` for one that the user no longer has. */
export type GroupChanges = Map<string, ConversationSummary | null>;

/** The snapshot with these changes laid over it. Lists that have not been read stay missing. */
export function withGroupChanges<S extends SpaceSnapshot>(snapshot: S, changes: GroupChanges): S {
  if (changes.size === 0 || !snapshot.groups) return snapshot;
  const entries = new Map(groupEntries(snapshot).map((entry) => [entry.conversation.id, entry]));
  for (const [id, chat] of changes) {
    const held = entries.get(id);
    if (chat?.space_id === snapshot.space.id && (chat.status ?? "active") === "active") {
      // News of a chat comes only to those who are in it.
      const older = held?.conversation.management_only ? undefined : held?.conversation;
      entries.set(id, {
        conversation: mergeConversationSummary(older, chat),
        member_count: chat.member_count ?? held?.member_count,
      });
    } else entries.delete(id);
  }
  const all = [...entries.values()];
  return { ...snapshot, groups: all.filter((entry) => !isChannel(entry)), channels: all.filter(isChannel) };
}

export function groupEntries({ groups = [], channels = [] }: SpaceSnapshot): SpaceGroupEntry[] {
  return [...groups, ...channels];
}

function isChannel({ conversation }: SpaceGroupEntry): boolean {
  return conversation.type === "channel";
}
