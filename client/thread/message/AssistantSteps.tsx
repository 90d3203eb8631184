import { CheckGlyph } from "../../look/icons/glyphs.ts";
import { Spinner } from "../../look/status/Spinner.tsx";
import { assistantStatusLines } from "../../core/messageText/messageText.ts";
import type { ContentProps, MessageContent } from "./messageContent.ts";

export const assistantSteps: MessageContent = {
  place: "aboveText",
  shows: ({ parts }) => Boolean(parts && assistantStatusLines(parts).length > 0),
  View: AssistantSteps,
};

/** Until the answer begins, the last step is the one under way. */
function AssistantSteps({ message, text }: ContentProps) {
  const lines = assistantStatusLines(message.parts ?? []);
  const running = message.delivery_status === "pending" && !text;
  return (
    <ul className="assistantSteps">
      {lines.map((line, index) => (
        <li key={index}>
          {running && index === lines.length - 1 ? <Spinner /> : <CheckGlyph size="tiny" />}
          {line}
        </li>
      ))}
    </ul>
  );
}
