import { useRef, useState, type KeyboardEvent } from "react";
import { lazyMenu } from "../../frame/layout/lazyMenu.tsx";
import { PlusGlyph } from "../../look/icons/glyphs.ts";
import type { Message } from "../../records/message.ts";
import { useApp } from "../../runtime/context.ts";
import "./ReactionStrip.css";

const ReactionPicker = lazyMenu(
  async () => (await import("./ReactionPicker.tsx")).ReactionPicker,
  "Не удалось открыть эмодзи",
);

/** The heart carries U+FE0F: without it, it is another reaction to the server. */
const quickReactions = ["👍", "\u2764\uFE0F", "🔥", "😂", "😮", "😢", "🙏", "👎"] as const;

/** A refused reaction leaves the menu open. */
export function ReactionStrip({ message, onReacted }: { message: Message; onReacted: () => void }) {
  const app = useApp();
  const [pickerAnchor, setPickerAnchor] = useState<Element | null>(null);
  // The menu stays until the answer has come, and a second press would take the reaction back.
  const asked = useRef(new Set<string>());

  async function toggleReaction(emoji: string) {
    if (asked.current.has(emoji)) return;
    asked.current.add(emoji);
    const isDone = await app.do.messageActions.toggleMessageReaction(message.conversation_id, message.id, emoji);
    if (isDone) onReacted();
    else asked.current.delete(emoji);
  }

  return (
    <div className="quickReactions" role="group" aria-label="Реакции" onKeyDown={moveSideways}>
      {quickReactions.map((emoji) => {
        const mine = hasMyReaction(message, emoji);
        return (
          <button
            key={emoji}
            type="button"
            role="menuitemcheckbox"
            tabIndex={-1}
            aria-checked={mine}
            aria-label={`${mine ? "Убрать реакцию" : "Поставить реакцию"} ${emoji}`}
            onClick={() => void toggleReaction(emoji)}
          >
            {emoji}
          </button>
        );
      })}
      <button
        type="button"
        className="otherReaction"
        role="menuitem"
        tabIndex={-1}
        aria-label="Выбрать другую реакцию"
        title="Другая реакция"
        aria-haspopup="dialog"
        aria-expanded={pickerAnchor !== null}
        onClick={(event) => setPickerAnchor(pickerAnchor ? null : event.currentTarget)}
      >
        <PlusGlyph size="small" />
      </button>
      {pickerAnchor && (
        <ReactionPicker
          anchor={pickerAnchor}
          onReact={(emoji) => void toggleReaction(emoji)}
          onClose={() => setPickerAnchor(null)}
        />
      )}
    </div>
  );
}

function hasMyReaction(message: Message, emoji: string): boolean {
  return message.reactions?.some((reaction) => reaction.emoji === emoji && reaction.reacted_by_me) ?? false;
}

function moveSideways({ key, target }: KeyboardEvent) {
  const { previousElementSibling, nextElementSibling } = target as Element;
  const next = key === "ArrowLeft" ? previousElementSibling : key === "ArrowRight" ? nextElementSibling : null;
  if (next instanceof HTMLElement) next.focus();
}
