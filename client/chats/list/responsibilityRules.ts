import type { ConversationSummary } from "../../records/conversation.ts";

export type Responsibility = "mine" | "unassigned" | "others";

export interface ResponsibilitySection {
  id: Responsibility;
  label: string;
  conversations: ConversationSummary[];
}

const SECTIONS = [
  { id: "mine", label: "Мои" },
  { id: "unassigned", label: "Без ответственного" },
  { id: "others", label: "У других" },
] as const;

export function responsibilityOf({ service_state }: ConversationSummary, userId: string): Responsibility {
  const responsible = service_state?.responsible_user_id?.trim();
  if (!responsible) return "unassigned";
  return responsible === userId ? "mine" : "others";
}

/** The sections that have chats, each in the order of the list. */
export function groupConversationsByResponsibility(
  conversations: readonly ConversationSummary[],
  userId: string,
): ResponsibilitySection[] {
  const groups = Object.groupBy(conversations, (chat) => responsibilityOf(chat, userId));
  return SECTIONS.map((section) => ({ ...section, conversations: groups[section.id] ?? [] })).filter(
    (section) => section.conversations.length > 0,
  );
}

export function serviceResponsibleLabel(chat: ConversationSummary, userId: string): string {
  const others = chat.service_state?.responsible_name?.trim() || "Ответственный";
  return { mine: "Вы", unassigned: "Без ответственного", others }[responsibilityOf(chat, userId)];
}

export function serviceQueueLabel({ service_state: state }: ConversationSummary): string {
  if (state?.status === "resolved") return "Обработано";
  const queue = state?.queue_title || "Сервис";
  return state?.active_request_count ? `${queue} · ${state.active_request_count}` : queue;
}
