import { TextButton } from "../../../../look/controls/Button.tsx";
import { IconButton } from "../../../../look/controls/IconButton.tsx";
import { CloseGlyph, DrawGlyph } from "../../../../look/icons/glyphs.ts";
import { Banner } from "../../../../look/status/Banner.tsx";
import { useCallPanel } from "../model/CallPanelModel.ts";

/** Somebody has made a drawing sheet. Said once for each sheet. */
export function SheetNotice() {
  const { drawing, sheetControls } = useCallPanel();
  if (!drawing.isSheetNews) return null;
  return (
    <Banner
      icon={DrawGlyph}
      action={
        <>
          <TextButton onClick={() => void sheetControls.openDrawingSheet()}>Открыть</TextButton>
          <IconButton
            size="small"
            icon={CloseGlyph}
            label="Скрыть уведомление о листе"
            onClick={drawing.dismissSheetNews}
          />
        </>
      }
    >
      В конференции появился лист для рисования
    </Banner>
  );
}
