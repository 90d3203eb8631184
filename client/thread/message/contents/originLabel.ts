import { formatMessageTime } from "../../timeline/messageTimeRules.ts";
import type { ContentProps } from "../messageContent.ts";

/** How the viewer says where a file came from. */
export function originLabel({ message, senderLabel }: ContentProps): string {
  return `${senderLabel} · ${formatMessageTime(message.created_at)}`;
}
