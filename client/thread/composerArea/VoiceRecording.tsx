import { useEffect } from "react";
import { RecordingBar } from "../../composer/voice/RecordingBar.tsx";
import type { OpenVoiceNote } from "../../composer/voice/voiceNotes.ts";
import { composerField } from "../../conversations/drafts/composerState.ts";
import { dataTransferFiles } from "../../core/media/dataTransferFiles.ts";
import { useApp } from "../../runtime/context.ts";
import { composerView } from "./composerView.ts";
import { attachFiles } from "./files/attachFiles.ts";

interface VoiceRecordingProps {
  note: OpenVoiceNote;
  onSent(): void;
  /** When this code cannot be loaded. */
  onClose(): void;
}

export function VoiceRecording({ note, onSent }: VoiceRecordingProps) {
  const app = useApp();
  const { conversationId } = note;

  // As what is typed here, it is meant for the field that this covers. The event goes to wherever the page's caret is.
  useEffect(() => {
    const listening = new AbortController();
    function paste({ clipboardData }: ClipboardEvent) {
      if (!clipboardData || !document.activeElement?.matches(".composer .recordingBar")) return;
      const text = clipboardData.getData("text/plain");
      if (text) app.resource(composerField).current?.insertText(text);
      else void attachFiles(app, dataTransferFiles(clipboardData), conversationId);
    }
    document.addEventListener("paste", paste, listening);
    return () => listening.abort();
  }, [app, conversationId]);

  return (
    <RecordingBar
      key={note.id}
      note={note}
      onSent={onSent}
      onFailure={(composerProblem) => app.slice(composerView).set({ composerProblem })}
    />
  );
}
