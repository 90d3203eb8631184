import { contactDisplayName, conversationTitle } from "../../../conversations/display/conversationTexts.ts";
import type { UserFacts } from "../../../conversations/display/userFacts.ts";
import { contactListName } from "../../../core/userSearch/userLists.ts";
import type { ConversationSummary } from "../../../records/conversation.ts";
import type { FoundUser } from "../../../records/search.ts";

/**
 * The people of the user's direct chats, those of the contacts, and those found by their numbers, each once. Nobody
 * rings an agent.
 */
export function callInviteCandidates(
  chats: readonly ConversationSummary[],
  me: UserFacts,
  found: readonly FoundUser[] = [],
) {
  const labels = new Map<string, string>();
  const unreachable = [me.userId];
  for (const chat of chats) {
    if (chat.type !== "dm" || !chat.peer_user_id) continue;
    if (chat.peer_is_virtual) unreachable.push(chat.peer_user_id);
    labels.set(chat.peer_user_id, conversationTitle(chat, me));
  }
  const contacts = Object.entries(me.contacts).map(([user_id, contact]) => ({ ...contact, user_id }));
  for (const user of [...contacts, ...found]) {
    const id = user.user_id;
    if (!labels.has(id)) labels.set(id, contactDisplayName(me, id, contactListName(user)));
  }
  // The contacts list agents too, and only their chats tell them from people.
  for (const id of unreachable) labels.delete(id);
  return Array.from(labels, ([user_id, display_label]) => ({ user_id, display_label }));
}
