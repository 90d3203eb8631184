import type { Message } from "../../records/message.ts";

/** What the delivery mark of a message says. */
export function deliveryLabel(message: Message, isOwn: boolean, inGroup: boolean): string {
  const status = message.delivery_status;
  if (status === "failed") return isOwn ? "Не отправлено" : "Поток ответа прерван";
  if (status === "pending") return "Отправляется";
  if (isOwn && inGroup) return `Прочитано ${message.read_by_count ?? 0} из ${message.read_recipient_count ?? 0}`;
  return status === "read" ? "Прочитано" : "Отправлено";
}
