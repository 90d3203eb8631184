import { EmojiPickerFrame } from "../../content/emoji/EmojiPickerFrame.tsx";
import { recordRecentEmoji } from "../../content/emoji/emojiPicks.ts";
import { EmojiPopover } from "../../content/emoji/EmojiPopover.tsx";
import { useApp } from "../../runtime/context.ts";

interface ReactionPickerProps {
  anchor: Element;
  onReact(emoji: string): void;
  onClose(): void;
}

const LABEL = "Выбор реакции";

export function ReactionPicker({ anchor, onReact, onClose }: ReactionPickerProps) {
  const app = useApp();

  function pickReaction(emoji: string) {
    recordRecentEmoji(app, emoji);
    onReact(emoji);
    onClose();
  }

  return (
    <EmojiPickerFrame className="picker-short" anchor={anchor} label={LABEL} onClose={onClose}>
      <EmojiPopover label={LABEL} pick={pickReaction} />
    </EmojiPickerFrame>
  );
}
