import { CheckGlyph } from "../../look/icons/glyphs.ts";
import { Spinner } from "../../look/status/Spinner.tsx";
import type { MessagePart } from "../../records/message.ts";
import { assistantStatusLines } from "../../core/messageText/messageText.ts";

/** While `running`, the last step is the one under way. */
export function AssistantSteps({ parts, running }: { parts: readonly MessagePart[]; running: boolean }) {
  const lines = assistantStatusLines(parts);
  if (lines.length === 0) return null;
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
