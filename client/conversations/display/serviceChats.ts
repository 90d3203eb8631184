import type { ConversationSummary } from "../../records/conversation.ts";
import type { serviceQueues } from "../serviceQueues/serviceQueues.ts";
import type { UserFacts } from "./userFacts.ts";

export interface ServiceLine {
  readonly spaceId: string;
  readonly folderId: string;
}

export function hasServiceState({ service_state: state }: ConversationSummary): boolean {
  return state?.status === "open" || state?.status === "resolved";
}

/** The user is the customer here, not one of the operators. */
export function isExternalServiceChat(chat: ConversationSummary, { spaces }: Pick<UserFacts, "spaces">): boolean {
  const spaceId = chat.service_state && (chat.service_state.space_id || chat.space_id);
  return Boolean(spaceId) && !spaces.some((space) => space.id === spaceId);
}

/** Only operators see a request's queue and who answers it; the customer does not. */
export function isOwnSpaceServiceChat(chat: ConversationSummary, me: Pick<UserFacts, "spaces">): boolean {
  return Boolean(chat.service_state) && !isExternalServiceChat(chat, me);
}

/** For the customer: the service that they write to. */
export function externalServiceTarget(chat: ConversationSummary, me: Pick<UserFacts, "spaces">): ServiceLine | null {
  const { space_id: spaceId, queue_folder_id: folderId } = chat.service_state ?? {};
  return spaceId && folderId && isExternalServiceChat(chat, me) ? { spaceId, folderId } : null;
}

export function isServiceQueueChat({ type, service_state: state }: ConversationSummary): boolean {
  return type === "group" && Boolean(state?.queue_folder_id?.trim());
}

/** Whether a call reaches somebody there: a person, or those who answer in the chat's queue. */
export function canCallChat(
  { callEnabledByQueue }: Pick<ReturnType<typeof serviceQueues.initial>, "callEnabledByQueue">,
  chat: ConversationSummary,
): boolean {
  if (chat.type === "dm" || chat.type === "telephony_dm") return true;
  return isServiceQueueChat(chat) && Boolean(callEnabledByQueue[chat.service_state?.queue_folder_id ?? ""]);
}

/** The folder of its queue until the chat is resolved, and then the queue's archive, if it has one. */
export function serviceFolderOf(
  { service_state: state }: ConversationSummary,
  { queueArchives }: Pick<UserFacts, "queueArchives">,
): string | undefined {
  const queueId = state?.queue_folder_id?.trim();
  return queueId && state?.status === "resolved" ? queueArchives.get(queueId) : queueId;
}

export function isServiceChatForMe({ service_state: state }: ConversationSummary, userId: string): boolean {
  const responsible = state?.responsible_user_id?.trim();
  return state?.status === "open" && (!responsible || responsible === userId);
}

export function isServiceChatVisible(chat: ConversationSummary, userId: string): boolean {
  return !hasServiceState(chat) || isServiceChatForMe(chat, userId);
}

/** An entry that stands for a space's public queue has no history of its own. */
export function publicServiceTarget(entry: ConversationSummary): ServiceLine | null {
  const { open_public_space_id: spaceId, open_public_space_folder_id: folderId } = entry;
  return spaceId && folderId ? { spaceId, folderId } : null;
}
