import type { Message, MessagePart } from "../../records/message.ts";

/** The Markdown that a message shows: its text parts, else its body. */
export function messageText({ parts, body }: Message): string {
  return parts?.map((part) => (part.type === "text" ? (part.text ?? "") : "")).join("") || body || "";
}

/** What an assistant has done so far, one line a step. */
export function assistantStatusLines(parts: readonly MessagePart[]): string[] {
  return parts
    .filter(({ type, data }) => (type === "status" || type === "research_progress") && data?.visible !== false)
    .map(({ type, text, data }) => {
      const found =
        type === "research_progress"
          ? [counted(data?.source_count, "источн."), counted(data?.evidence_count, "фактов")]
          : [];
      return [text?.trim(), ...found].filter(Boolean).join(" · ");
    })
    .filter(Boolean);
}

function counted(count: unknown, unit: string): string {
  return typeof count === "number" && count > 0 ? `${count} ${unit}` : "";
}
