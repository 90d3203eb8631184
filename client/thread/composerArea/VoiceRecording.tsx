import { RecordingBar } from "../../composer/voice/RecordingBar.tsx";
import type { OpenVoiceNote } from "../../composer/voice/voiceNotes.ts";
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
  return (
    <RecordingBar
      key={note.id}
      note={note}
      onSent={onSent}
      onFailure={(composerProblem) => app.slice(composerView).set({ composerProblem })}
    />
  );
}
