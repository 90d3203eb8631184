import { useLayoutEffect } from "react";
import { RecordingBar } from "../../composer/voice/RecordingBar.tsx";
import { recordingDock } from "../../composer/voice/RecordingDock.tsx";
import { type OpenVoiceNote, voiceNotes } from "../../composer/voice/voiceNotes.ts";
import { useApp } from "../../runtime/context.ts";
import { composerView } from "./composerView.ts";

interface VoiceRecordingProps {
  note: OpenVoiceNote;
  onSent(): void;
  /** When this code cannot be loaded. */
  onClose(): void;
}

export function VoiceRecording({ note, onSent }: VoiceRecordingProps) {
  const app = useApp();
  useLayoutEffect(() => {
    app.resource(recordingDock);
    app.slice(voiceNotes).set({ isBarShown: true });
    return () => app.slice(voiceNotes).set({ isBarShown: false });
  }, [app]);
  return (
    <RecordingBar
      key={note.conversationId}
      note={note}
      onSent={onSent}
      onFailure={(composerProblem) => app.slice(composerView).set({ composerProblem })}
    />
  );
}
