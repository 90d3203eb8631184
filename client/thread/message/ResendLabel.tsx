import { failedSends, isWaiting } from "../../conversations/sending/outbox.ts";
import type { Message } from "../../records/message.ts";
import { useSlice } from "../../runtime/context.ts";

/** The number is that of the messages which one press sends. */
export function useResendLabel(message: Message | undefined): string {
  const count = useSlice(failedSends, ({ waiting }) => waiting[message?.conversation_id ?? ""]?.length ?? 0);
  return message && isWaiting(message) && count > 1 ? `Повторить все (${count})` : "Повторить";
}

export const ResendLabel = ({ message }: { message: Message }) => useResendLabel(message);
