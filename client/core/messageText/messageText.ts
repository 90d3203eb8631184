import type { Message } from "../../records/message.ts";

/** The Markdown that a message shows: its text parts, else its body. */
export function messageText({ parts, body }: Message): string {
  return parts?.map((part) => (part.type === "text" ? (part.text ?? "") : "")).join("") || body || "";
}
