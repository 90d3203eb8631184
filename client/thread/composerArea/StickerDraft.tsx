import { IconButton } from "../../look/controls/IconButton.tsx";
import { CloseGlyph, SmileGlyph } from "../../look/icons/glyphs.ts";
import type { Sticker } from "../../records/message.ts";
import { useApp } from "../../runtime/context.ts";

export function StickerDraft({ sticker }: { sticker: Sticker }) {
  const { drafts } = useApp().do;

  function remove() {
    drafts.clearStickerDraft();
    drafts.focusComposer();
  }

  return (
    <div className="composerReply">
      <div className="composerEdit">
        <SmileGlyph size="small" />
        <strong>Черновик стикера{sticker.title && ` · ${sticker.title}`}</strong>
      </div>
      <IconButton icon={CloseGlyph} label="Убрать стикер" onClick={remove} />
    </div>
  );
}
