import type { ClientServiceQueue } from "../../records/clientService.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import { defineSlice } from "../../runtime/slice.ts";
import { isServiceQueueChat } from "../display/serviceChats.ts";

/** Where the resolved requests of each queue stand, by the queue's folder. */
export type QueueArchives = ReadonlyMap<string, string>;

export const serviceQueues = defineSlice("serviceQueues", "account", () => ({
  /** The enabled queues of the user's own spaces. Written only by `storeQueues`. */
  queuesBySpace: {} as Readonly<Partial<Record<string, readonly ClientServiceQueue[]>>>,
  archives: new Map() as QueueArchives,
  /** By the queue's folder. Absent while it is not known. */
  callEnabledByQueue: {} as Readonly<Partial<Record<string, boolean>>>,
}));

/** Whether a call reaches somebody there: a person, or those who answer in the chat's queue. */
export function canCallChat(
  { callEnabledByQueue }: Pick<ReturnType<typeof serviceQueues.initial>, "callEnabledByQueue">,
  chat: ConversationSummary,
): boolean {
  if (chat.type === "dm" || chat.type === "telephony_dm") return true;
  return isServiceQueueChat(chat) && Boolean(callEnabledByQueue[chat.service_state?.queue_folder_id ?? ""]);
}
