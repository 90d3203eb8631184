import { Button } from "../../../../look/controls/Button.tsx";
import { IconButton } from "../../../../look/controls/IconButton.tsx";
import { ChevronLeftGlyph, ChevronRightGlyph, SpeechGlyph } from "../../../../look/icons/glyphs.ts";
import { useCallPanel } from "../model/CallPanelModel.ts";

/** Floats over the stage: the gallery's pages, and the way back to whoever speaks. */
export function StageNavigation() {
  const { stage, flags, fullscreen } = useCallPanel();
  const { page, pageCount, goToPage, layout } = stage;
  const hasPager = flags.roomChrome && pageCount > 1 && (layout.kind === "gallery" || layout.kind === "pinned");
  const unseen = stage.tiles.filter(({ speaking, identity }) => speaking && !stage.onScreen.includes(identity)).length;
  // A call's shared screen stands alone in full screen: there are no tiles to go back to.
  const hasTiles = flags.conference || fullscreen.target?.kind !== "screen-share";
  return (
    <div className="callStageNavigation">
      {hasTiles && (unseen > 0 || stage.manualBrowsing) && (
        <Button icon={SpeechGlyph} onClick={stage.returnToSpeakers}>
          К говорящим{unseen > 0 && ` · ${unseen}`}
        </Button>
      )}
      {hasPager && (
        <div className="callPager" role="group" aria-label="Страницы участников">
          <IconButton
            icon={ChevronLeftGlyph}
            label="Предыдущая страница"
            disabled={page === 0}
            onClick={() => goToPage(page - 1)}
          />
          <span aria-live="polite">
            {page + 1} / {pageCount}
          </span>
          <IconButton
            icon={ChevronRightGlyph}
            label="Следующая страница"
            disabled={page === pageCount - 1}
            onClick={() => goToPage(page + 1)}
          />
        </div>
      )}
    </div>
  );
}
