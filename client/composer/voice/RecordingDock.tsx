import { useIsCallShownFull } from "../../calls/state/shownSession.ts";
import { classNames } from "../../look/classNames.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { RecordingBar } from "./RecordingBar.tsx";
import { closeVoiceNote, voiceNotes } from "./voiceNotes.ts";
import "./RecordingDock.css";

/** Stands in for the composer's bar while something covers that: an open microphone is never out of sight. */
export function RecordingDock() {
  const app = useApp();
  const isBarShown = useSlice(voiceNotes, (state) => state.isBarShown);
  const isBehindCall = useIsCallShownFull();
  if (isBarShown && !isBehindCall) return null;
  return (
    <section
      className={classNames("recordingDock", isBehindCall && "recordingDock-overCall")}
      aria-label="Запись голосового"
    >
      <RecordingBar onClose={() => closeVoiceNote(app)} />
    </section>
  );
}
