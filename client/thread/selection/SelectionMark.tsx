import { threadModes } from "../../conversations/messages/threadModeState.ts";
import { CheckGlyph } from "../../look/icons/glyphs.ts";
import { useSlice } from "../../runtime/context.ts";

/** On every row while messages are being selected. The selection's bar hears its press. */
export function SelectionMark({ messageId }: { messageId: string }) {
  const selected = useSlice(threadModes, (modes) => modes.selectedMessages.some(({ id }) => id === messageId));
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
