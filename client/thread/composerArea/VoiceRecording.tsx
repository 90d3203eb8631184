import { RecordingBar } from "../../composer/voice/RecordingBar.tsx";
import { useApp } from "../../runtime/context.ts";
import { composerView } from "./composerView.ts";

interface VoiceRecordingProps {
  conversationId: string;
  onSent(): void;
  onClose(): void;
}

export function VoiceRecording({ conversationId, onSent, onClose }: VoiceRecordingProps) {
  const app = useApp();
  return (
    <RecordingBar
      onSend={(note) => {
        void app.do.sending.sendMessage(conversationId, { kind: "voice", ...note });
        onClose();
        onSent();
      }}
      onFailure={(composerProblem) => {
        app.slice(composerView).set({ composerProblem });
        onClose();
      }}
      onClose={onClose}
    />
  );
}
