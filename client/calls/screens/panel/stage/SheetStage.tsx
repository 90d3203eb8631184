import type { CSSProperties } from "react";
import { TextButton } from "../../../../look/controls/Button.tsx";
import { useSessionValue } from "../../../drawing/useSessionValue.ts";
import { SHEET_SIZE } from "../../../drawing/markRules.ts";
import type { WhiteboardSheetSession } from "../../../drawing/sheet/WhiteboardSheetSession.ts";
import { useCallPanel } from "../model/CallPanelModel.ts";
import { AnnotatedSurface } from "./AnnotatedSurface.tsx";

const SHAPE = { "--share-ratio": SHEET_SIZE.width / SHEET_SIZE.height } as CSSProperties;

/** The drawing sheet in place of a shared screen. Another sheet starts with tools of its own. */
export function SheetStage() {
  const { drawing, fullscreen } = useCallPanel();
  const { sheet, sheetId } = drawing;
  if (!sheet) return null;
  return (
    <div className="shareStage" onDoubleClick={fullscreen.toggleScreenShareFullscreen}>
      <div className="shareFrame shareFrame-sheet" style={SHAPE}>
        <DrawnSheet key={sheetId} sheet={sheet} />
      </div>
      <SaveLine sheet={sheet} />
    </div>
  );
}

function DrawnSheet({ sheet }: { sheet: WhiteboardSheetSession }) {
  const pendingMarks = useSessionValue(sheet, (session) => session.pendingMarks);
  return <AnnotatedSurface sheet session={sheet} frame={SHEET_SIZE} pendingMarks={pendingMarks} />;
}

function SaveLine({ sheet }: { sheet: WhiteboardSheetSession }) {
  const status = useSessionValue(sheet, ({ saveStatus }) => saveStatus);
  const error = useSessionValue(sheet, ({ state }) => state.error);
  return (
    <p className="sheetSaveLine" role="status">
      {status === "saving" && "Сохранение…"}
      {status === "saved" && "Сохранено"}
      {status === "error" && (
        <>
          {error} <TextButton onClick={() => sheet.retry()}>Повторить</TextButton>
        </>
      )}
    </p>
  );
}
