import type { PluralForms } from "../../look/plural.ts";
import type { ImportAuthorMapping, ImportTopicMapping, TelegramImportJob } from "../../records/chatImport.ts";

type Status = TelegramImportJob["status"];

export const MESSAGES: PluralForms = ["сообщение", "сообщения", "сообщений"];
export const DUPLICATES: PluralForms = ["дубль", "дубля", "дублей"];

const BADGES: Record<Status, string> = {
  uploading: "Загрузка",
  preview: "Настройка",
  running: "Импорт",
  completed: "Готово",
  failed: "Ошибка",
  canceled: "Отменено",
  rolled_back: "Откат",
};
const STATES: Partial<Record<Status, string>> = {
  running: "Импорт выполняется в фоне.",
  canceled: "Импорт отменен, архив удален.",
  rolled_back: "Импортированный Telegram-контент скрыт.",
};
const UNITS = ["Б", "КБ", "МБ", "ГБ"];

const { compare } = new Intl.Collator("ru", { sensitivity: "base", numeric: true });

export function telegramImportStatusLabel({ status, rollback_status }: TelegramImportJob): string {
  return rollback_status === "rollback_running" ? "Откат" : BADGES[status];
}

export function telegramImportStateText({ status }: TelegramImportJob): string {
  return STATES[status] ?? "Детали последнего запуска.";
}

export function importPreviewWarning({ counts }: TelegramImportJob, topics: readonly ImportTopicMapping[]): string {
  if (counts.duplicate_messages > 0) {
    return "В этом экспорте есть сообщения, которые могут быть пропущены как уже импортированные.";
  }
  return topics.some((topic) => topic.weak_identity)
    ? "Некоторые темы Telegram определены по запасным признакам; проверьте их назначение перед импортом."
    : "";
}

/** "1.5 КБ" */
export function formatByteSize(bytes: number): string {
  if (!(bytes > 0 && bytes < Infinity)) return "0 Б";
  let value = bytes;
  let unit = 0;
  for (; value >= 1024 && unit < UNITS.length - 1; unit++) value /= 1024;
  return `${value >= 10 || unit === 0 ? Math.round(value) : value.toFixed(1)} ${UNITS[unit]}`;
}

/** The archive still runs, or is being taken back. */
export function isUnderWay({ status, rollback_status }: TelegramImportJob): boolean {
  return status === "running" || rollback_status === "rollback_running";
}

export function byLabel<Item extends { id: string; label: string }>(items: readonly Item[]): Item[] {
  return items.toSorted((one, other) => compare(one.label, other.label) || compare(one.id, other.id));
}

/** `userId`: empty for a temporary sender. */
export function mapAuthor(author: ImportAuthorMapping, userId: string): ImportAuthorMapping {
  return { ...author, mapped_user_id: userId, mapping_kind: userId ? "existing_user" : "auto_create_shadow" };
}

/** `choice`: a new chat of either kind, or the id of one that exists. */
export function mapTopic(topic: ImportTopicMapping, choice: string): ImportTopicMapping {
  const isNew = choice === "create_public" || choice === "create_standard";
  return isNew
    ? { ...topic, target_conversation_id: "", mapping_kind: choice }
    : { ...topic, target_conversation_id: choice, mapping_kind: "existing_chat" };
}

export function topicChoice({ target_conversation_id: chatId, mapping_kind: kind }: ImportTopicMapping): string {
  return chatId || (kind === "create_public" ? kind : "create_standard");
}
