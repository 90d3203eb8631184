import { Button } from "../../../../look/controls/Button.tsx";
import { DrawGlyph, ScreenGlyph } from "../../../../look/icons/glyphs.ts";
import { Banner } from "../../../../look/status/Banner.tsx";
import { useSessionValue } from "../../../drawing/useSessionValue.ts";
import { useCallPanel } from "../model/CallPanelModel.ts";

/** Where to draw: on a sheet of the meeting, or on the screen that is shown. */
export function DrawingMenu({ onDone }: { onDone: () => void }) {
  const { drawing, sheetControls } = useCallPanel();
  const { sheet, sheetId } = drawing;
  const error = useSessionValue(sheet, ({ state }) => state.error);
  const isReady = useSessionValue(sheet, ({ state }) => state.ready) ?? false;
  const mayOpen = useSessionValue(sheet, ({ snapshot }) => snapshot.sheet !== null || snapshot.can_create === true);

  async function openSheet() {
    if (await sheetControls.openDrawingSheet()) onDone();
  }
  return (
    <>
      <h3 className="callMenuTitle">Общий лист</h3>
      <p className="callMenuHint">Сохраним в чат после завершения звонка</p>
      <Button
        variant="primary"
        icon={DrawGlyph}
        busy={!isReady && !error}
        disabled={!mayOpen}
        onClick={() => void openSheet()}
      >
        {sheetId ? "Открыть лист" : "Создать лист для рисования"}
      </Button>
      {drawing.screen && (
        <Button
          icon={ScreenGlyph}
          onClick={() => {
            onDone();
            drawing.setDrawing(true);
          }}
        >
          Рисовать на экране
        </Button>
      )}
      {error && <Banner variant="danger">{error}</Banner>}
      <Button variant="quiet" onClick={onDone}>
        Закрыть
      </Button>
    </>
  );
}
