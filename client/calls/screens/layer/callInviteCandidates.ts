import { contactDisplayName, conversationTitle } from "../../../conversations/display/conversationTexts.ts";
import type { Viewer } from "../../../conversations/display/viewer.ts";
import { contactListName } from "../../../core/userSearch/userLists.ts";
import type { ConversationSummary } from "../../../records/conversation.ts";

/** The people of the user's direct chats, then those of the contacts, each once. Nobody rings an agent. */
export function callInviteCandidates(chats: readonly ConversationSummary[], viewer: Viewer) {
  const labels = new Map<string, string>();
  const unreachable = [viewer.userId];
  for (const chat of chats) {
    if (chat.type !== "dm" || !chat.peer_user_id) continue;
    if (chat.peer_is_virtual) unreachable.push(chat.peer_user_id);
    labels.set(chat.peer_user_id, conversationTitle(chat, viewer));
  }
  for (const [id, contact] of Object.entries(viewer.contacts)) {
    if (!labels.has(id)) labels.set(id, contactDisplayName(viewer, id, contactListName({ ...contact, user_id: id })));
  }
  // The contacts list agents too, and only their chats tell them from people.
  for (const id of unreachable) labels.delete(id);
  return Array.from(labels, ([user_id, display_label]) => ({ user_id, display_label }));
}
