import { StickerView } from "../../content/stickers/StickerView.tsx";
import { useUserFacts } from "../../conversations/display/userFacts.ts";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { CloseGlyph } from "../../look/icons/glyphs.ts";
import type { Sticker } from "../../records/message.ts";
import { useApp } from "../../runtime/context.ts";
import { emoji } from "./composerButtons.ts";
import { openComposerPanel } from "./composerView.ts";

export function StickerDraft({ sticker }: { sticker: Sticker }) {
  const app = useApp();
  const { drafts, draftMedia } = app.do;
  const { accessToken } = useUserFacts();

  function remove() {
    void draftMedia.clearStickerDraft();
    drafts.focusComposer();
  }

  return (
    <div className="composerReply">
      <button type="button" className="composerEdit" onClick={() => openComposerPanel(app, emoji.id)}>
        <span className="stickerDraftPicture" aria-hidden>
          <StickerView sticker={sticker} accessToken={accessToken} />
        </span>
        <strong>Черновик стикера{sticker.title && ` · ${sticker.title}`}</strong>
      </button>
      <IconButton icon={CloseGlyph} label="Убрать стикер" onClick={remove} />
    </div>
  );
}
