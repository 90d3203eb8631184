import { lazyMenu } from "../../../frame/layout/lazyMenu.tsx";
import { PlusGlyph } from "../../../look/icons/glyphs.ts";
import type { ComposerButton, ComposerPanelProps } from "../composerFacts.ts";

export const attach: ComposerButton = {
  id: "attach",
  icon: PlusGlyph,
  label: () => "Вложения",
  isOffered: ({ mode }) => mode === "compose",
  Panel: lazyMenu<ComposerPanelProps>(async () => (await import("../AttachmentMenu.tsx")).AttachmentMenu),
};
