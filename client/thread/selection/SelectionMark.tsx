import { openConversation } from "../../conversations/history/openConversation.ts";
import { CheckGlyph } from "../../look/icons/glyphs.ts";
import { useSlice } from "../../runtime/context.ts";

/** On every row while messages are being selected. The selection's bar hears its press. */
export function SelectionMark({ messageId }: { messageId: string }) {
  const selected = useSlice(openConversation, (open) => open.selectedMessages.some(({ id }) => id === messageId));
  return (
    <button
      type="button"
      role="checkbox"
      className="selectionMark"
      aria-checked={selected}
      aria-label={selected ? "Снять выделение сообщения" : "Выделить сообщение"}
    >
      <CheckGlyph />
    </button>
  );
}
