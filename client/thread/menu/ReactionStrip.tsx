import type { KeyboardEvent } from "react";
import type { Message } from "../../records/message.ts";
import { useApp } from "../../runtime/context.ts";
import { quickReactions } from "./quickReactions.ts";
import "./ReactionStrip.css";

/** A refused reaction leaves the menu open. */
export function ReactionStrip({ message, onReacted }: { message: Message; onReacted: () => void }) {
  const app = useApp();

  async function toggleReaction(emoji: string) {
    if (await app.do.messageActions.toggleMessageReaction(message.id, emoji)) onReacted();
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
