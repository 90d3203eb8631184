import { useEffect, useState } from "react";
import { useSessionValue } from "../../../drawing/useSessionValue.ts";
import type { CallRoomHandle } from "../../../engine/room/CallRoomHandle.ts";
import type { CallPanelProps } from "../CallPanelProps.ts";
import type { CallFlags } from "./flagRules.ts";
import { useDrawingSessions } from "./useDrawingSessions.ts";

export type DrawingControls = ReturnType<typeof useDrawing>;

/** Which shared surface the stage shows, and whether the user draws on it. */
export function useDrawing(props: CallPanelProps, room: CallRoomHandle, flags: CallFlags) {
  const sessions = useDrawingSessions(props, room, flags);
  const { screen, annotations, sheet, sheetSessionId, wake } = sessions;
  const { hasSharedScreen } = flags;
  const [surface, setSurface] = useState<"screen" | "sheet">("screen");
  const [isDrawing, setDrawing] = useState(false);
  const [seenSheetId, setSeenSheetId] = useState("");
  const [paletteHost, paletteHostRef] = useState<HTMLElement | null>(null);
  const sheetId = useSessionValue(sheet, ({ snapshot }) => snapshot.sheet?.id) ?? "";
  const isRefused = useSessionValue(sheet, ({ state, snapshot }) => state.ready && !snapshot.supported) ?? false;
  const offersSheet = sheetSessionId !== "" && !isRefused;

  // While rendering, so that no frame shows the people between the screen and the sheet.
  const [hadSharedScreen, setHadSharedScreen] = useState(hasSharedScreen);
  if (hadSharedScreen !== hasSharedScreen) {
    setHadSharedScreen(hasSharedScreen);
    if (!hasSharedScreen && sheetId) setSurface("sheet");
    else if (!hasSharedScreen) setDrawing(false);
  }
  const shownSheetId = surface === "sheet" ? sheetId : "";
  const [heldSheetId, setHeldSheetId] = useState(shownSheetId);
  if (heldSheetId !== shownSheetId) {
    setHeldSheetId(shownSheetId);
    setDrawing(shownSheetId !== "");
  }
  // Another screen finds the pen down. The first session only answers the user's wish to draw.
  const source = annotations?.source;
  const [heldSource, setHeldSource] = useState(source);
  if (source && heldSource !== source) {
    setHeldSource(source);
    if (heldSource && !shownSheetId) setDrawing(false);
  }

  useEffect(() => {
    if (shownSheetId) sheet?.visible();
  }, [sheet, shownSheetId]);

  return {
    ...sessions,
    sheetId,
    sheetShown: shownSheetId !== "",
    /** Somebody has made a sheet that the user has not looked at. */
    isSheetNews: sheetId !== "" && !shownSheetId && sheetId !== seenSheetId,
    dismissSheetNews: () => setSeenSheetId(sheetId),
    canDraw: screen !== null || offersSheet,
    /** Drawing begins with a choice between the screen and the sheet. */
    hasMenu: offersSheet && !shownSheetId,
    isDrawing,
    setDrawing(on: boolean) {
      if (on) wake();
      setDrawing(on);
    },
    /** Makes a sheet where there is none. Tells whether there is one now. */
    async openSheet(): Promise<boolean> {
      if (!sheet?.snapshot.sheet) await sheet?.create();
      const opened = sheet?.snapshot.sheet;
      if (!opened) return false;
      setSeenSheetId(opened.id);
      setSurface("sheet");
      return true;
    },
    showScreen() {
      setSurface("screen");
      setDrawing(false);
    },
    paletteHost,
    paletteHostRef,
  };
}
