import { ConversationPollList } from "../../polls/ConversationPollList.tsx";
import { usePollCount } from "../../polls/usePollCount.ts";
import type { GroupFacts } from "./GroupFacts.ts";

export function PollsTab({ group }: { group: GroupFacts }) {
  return <ConversationPollList conversationId={group.chat.id} />;
}

export function PollsCount({ group }: { group: GroupFacts }) {
  return usePollCount(group.chat.id);
}
