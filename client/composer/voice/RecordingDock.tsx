import { useIsCallShownFull } from "../../calls/state/shownSession.ts";
import { classNames } from "../../look/classNames.ts";
import { useSlice } from "../../runtime/context.ts";
import { RecordingBar } from "./RecordingBar.tsx";
import { voiceNotes } from "./voiceNotes.ts";
import "./RecordingDock.css";

/** Stands in for the composer's bar while something covers that: an open microphone is never out of sight. */
export function RecordingDock({ onClose }: { onClose(): void }) {
  const isBarShown = useSlice(voiceNotes, (state) => state.isBarShown);
  const isBehindCall = useIsCallShownFull();
  if (isBarShown && !isBehindCall) return null;
  return (
    <section
      className={classNames("recordingDock", isBehindCall && "recordingDock-overCall")}
      aria-label="Запись голосового"
    >
      <RecordingBar onClose={onClose} />
    </section>
  );
}
