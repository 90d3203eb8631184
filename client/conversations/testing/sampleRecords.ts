import type { ConversationSummary } from "../../records/conversation.ts";
import type { Message } from "../../records/message.ts";
import type { UserFacts } from "../display/userFacts.ts";

export const ME: UserFacts = {
  userId: "me",
  accessToken: "",
  contacts: {},
  spaces: [],
  folderIdsByChat: new Map(),
  spaceFoldersByChat: new Map(),
  queueArchives: new Map(),
  hideThreadsFromChatLists: false,
};

/** A time on a scale of seconds. */
export function at(second: number): string {
  return new Date(Date.UTC(2026, 2, 1, 10, 0, second)).toISOString();
}

export function chat(fields: Partial<ConversationSummary> = {}): ConversationSummary {
  return { id: "chat", type: "group", ...fields };
}

/** Message "m7" was written by "anna" in second 7. */
export function message(number: number, fields: Partial<Message> = {}): Message {
  const written = { id: `m${number}`, created_at: at(number), body: `Сообщение ${number}` };
  return { ...written, conversation_id: "chat", sender_id: "anna", content_kind: "message", ...fields };
}

export function messages(first: number, last: number): Message[] {
  return Array.from({ length: last - first + 1 }, (_, index) => message(first + index));
}

export function unsent(number: number, delivery_status: "pending" | "failed" = "pending"): Message {
  return message(number, { id: `local-r${number}`, client_request_id: `r${number}`, sender_id: "me", delivery_status });
}

export function idsOf(records: readonly { id: string }[]): string[] {
  return records.map(({ id }) => id);
}
