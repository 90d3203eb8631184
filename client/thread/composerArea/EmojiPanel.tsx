import { EmojiPickerFrame } from "../../content/emoji/EmojiPickerFrame.tsx";
import { recordRecentEmoji } from "../../content/emoji/emojiPicks.ts";
import { EmojiPopover } from "../../content/emoji/EmojiPopover.tsx";
import { StickerPanel } from "../../content/stickers/StickerPanel.tsx";
import { choosePickerMode, stickerPicker } from "../../content/stickers/stickerPicker.ts";
import { useUserFacts } from "../../conversations/display/userFacts.ts";
import { composerField } from "../../conversations/drafts/composerState.ts";
import { isTouchedPhone } from "../../frame/layout/layoutState.ts";
import { Tabs } from "../../look/controls/Tabs.tsx";
import type { Glyph } from "../../look/icons/glyph.tsx";
import { SmileGlyph, StickerGlyph } from "../../look/icons/glyphs.ts";
import type { Sticker } from "../../records/message.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import type { ComposerPanelProps } from "./composerFacts.ts";

const MODES = [
  { value: "emoji", label: modeLabel(SmileGlyph, "Эмодзи") },
  { value: "sticker", label: modeLabel(StickerGlyph, "Стикеры") },
] as const;

/** Emoji go into the text. A sticker goes out at once, and leaves the text alone. An edit takes emoji only. */
export function EmojiPanel({ anchor, facts, onClose, onSent }: ComposerPanelProps) {
  const app = useApp();
  const { accessToken } = useUserFacts();
  const sendsStickers = facts.mode === "compose";
  const mode = useSlice(stickerPicker, (state) => (sendsStickers ? state.mode : "emoji"));

  function backToWriting() {
    if (!isTouchedPhone()) app.do.drafts.focusComposer();
  }

  function insertEmoji(emoji: string) {
    app.resource(composerField).current?.insertText(emoji);
    // The field has taken the focus, and a phone's keyboard would cover the emoji.
    if (isTouchedPhone()) (document.activeElement as HTMLElement | null)?.blur();
    recordRecentEmoji(app, emoji);
  }

  function sendSticker(sticker: Sticker) {
    onClose();
    void app.do.sending.sendMessage(facts.conversationId, { kind: "sticker", sticker });
    onSent();
    backToWriting();
  }

  function sendEmojiAsSticker(emoji: string) {
    const stickers = app
      .slice(stickerPicker)
      .get()
      .packs.flatMap((pack) => pack.stickers ?? []);
    const large = stickers.find((sticker) => sticker.kind === "emoji_sticker" && sticker.emoji === emoji);
    if (!large) return insertEmoji(emoji);
    recordRecentEmoji(app, emoji);
    sendSticker(large);
  }

  return (
    <EmojiPickerFrame
      anchor={anchor}
      side="above"
      // On a phone the text that is begun stands above the buttons, and stays in sight.
      gap={isTouchedPhone() ? 60 : 14}
      label={sendsStickers ? "Эмодзи и стикеры" : "Эмодзи"}
      onClose={onClose}
      onKeyDown={({ key }) => key === "Escape" && backToWriting()}
    >
      {mode === "emoji" ? (
        <EmojiPopover
          label="Эмодзи"
          pick={insertEmoji}
          sendAsSticker={sendsStickers ? sendEmojiAsSticker : undefined}
        />
      ) : (
        <StickerPanel
          spaceId={facts.conversation?.space_id || undefined}
          accessToken={accessToken}
          onSend={sendSticker}
        />
      )}
      {sendsStickers && (
        <Tabs
          className="pickerModes"
          label="Тип медиа"
          options={MODES}
          value={mode}
          onChange={(chosen) => choosePickerMode(app, chosen)}
        />
      )}
    </EmojiPickerFrame>
  );
}

function modeLabel(Icon: Glyph, text: string) {
  return (
    <>
      <Icon size="small" />
      {text}
    </>
  );
}
