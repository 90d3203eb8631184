import { createPortal } from "react-dom";
import { createRoot } from "react-dom/client";
import { useIsCallShownFull } from "../../calls/state/shownSession.ts";
import { classNames } from "../../look/classNames.ts";
import { AppContext, useSlice } from "../../runtime/context.ts";
import { defineResource } from "../../runtime/runtime.ts";
import { RecordingBar } from "./RecordingBar.tsx";
import { voiceNotes } from "./voiceNotes.ts";
import "./RecordingDock.css";

/** Joins the page with the first recording. */
export const recordingDock = defineResource("recordingDock", "device", (app) =>
  createRoot(document.createElement("div")).render(
    <AppContext value={app}>
      <RecordingDock />
    </AppContext>,
  ),
);

/** Stands in for the composer's bar while something covers that: an open microphone is never out of sight. */
function RecordingDock() {
  const note = useSlice(voiceNotes, (state) => state.liveNote);
  const isBarShown = useSlice(voiceNotes, (state) => state.isBarShown);
  const isBehindCall = useIsCallShownFull();
  if (!note || (isBarShown && !isBehindCall)) return null;
  return createPortal(
    <section
      className={classNames("recordingDock", isBehindCall && "recordingDock-overCall")}
      aria-label="Запись голосового"
    >
      <RecordingBar note={note} />
    </section>,
    document.body,
  );
}
