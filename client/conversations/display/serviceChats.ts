import type { ConversationSummary } from "../../records/conversation.ts";
import type { Viewer } from "./viewer.ts";

export function hasServiceState({ service_state: state }: ConversationSummary): boolean {
  return state?.status === "open" || state?.status === "resolved";
}

/** The user is the customer here, not one of the operators. */
export function isExternalServiceChat(chat: ConversationSummary, { spaces }: Pick<Viewer, "spaces">): boolean {
  const spaceId = chat.service_state && (chat.service_state.space_id || chat.space_id);
  return Boolean(spaceId) && !spaces.some((space) => space.id === spaceId);
}

export function isServiceChatForMe({ service_state: state }: ConversationSummary, userId: string): boolean {
  const responsible = state?.responsible_user_id?.trim();
  return state?.status === "open" && (!responsible || responsible === userId);
}

export function isServiceChatVisible(chat: ConversationSummary, userId: string): boolean {
  return !hasServiceState(chat) || isServiceChatForMe(chat, userId);
}

/** An entry that stands for a space's public queue has no history of its own. */
export function publicServiceTarget(entry: ConversationSummary): { spaceId: string; folderId: string } | null {
  const { open_public_space_id: spaceId, open_public_space_folder_id: folderId } = entry;
  return spaceId && folderId ? { spaceId, folderId } : null;
}
