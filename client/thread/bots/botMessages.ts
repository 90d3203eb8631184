import type { Message, MessagePart } from "../../records/message.ts";

/** The markup that a connected bot sent with its message, unchecked. Only a virtual user can bring one. */
export function botDataOf({ sender_is_virtual, deleted_for_all, parts }: Message): MessagePart["data"] {
  if (!sender_is_virtual || deleted_for_all) return undefined;
  return parts?.find(({ type, data }) => type === "telegram" && data)?.data;
}

/** The composer's text while it is the beginning of a command and nothing else. Its Markdown escapes "_". */
export function typedCommand(body: string): string {
  return /^\/[\w@\\]*$/.test(body) ? body.replaceAll("\\", "") : "";
}
