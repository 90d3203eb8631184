import { lazyMenu } from "../../../frame/layout/lazyMenu.tsx";
import { SmileGlyph } from "../../../look/icons/glyphs.ts";
import type { ComposerButton, ComposerPanelProps } from "../composerFacts.ts";

export const emoji: ComposerButton = {
  id: "emoji",
  icon: SmileGlyph,
  label: ({ mode }) => (mode === "edit" ? "Эмодзи" : "Эмодзи и стикеры"),
  isOffered: ({ mode }) => mode !== "forward",
  Panel: lazyMenu<ComposerPanelProps>(
    async () => (await import("../EmojiPanel.tsx")).EmojiPanel,
    "Не удалось открыть эмодзи",
  ),
};
