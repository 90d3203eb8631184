import { useEffect, useEffectEvent, useState } from "react";
import { fetchUploadCode } from "../../conversations/sending/fetchUploadCode.ts";
import { formatElapsed } from "../../core/dates/durationTexts.ts";
import { Button } from "../../look/controls/Button.tsx";
import { useApp } from "../../runtime/context.ts";
import { loginSignal } from "../../session/login.ts";
import { microphoneFailureText, startVoiceRecorder, type VoiceNote, type VoiceRecorder } from "./voiceRecorder.ts";
import "./RecordingBar.css";

interface RecordingBarProps {
  onSend(note: VoiceNote): void;
  onClose(): void;
  onFailure(text: string): void;
}

const TICK_MS = 250;

/** The microphone is open for exactly as long as this is mounted, so nothing can leave it on unseen. */
export function RecordingBar({ onSend, onClose, onFailure }: RecordingBarProps) {
  const app = useApp();
  const [recorder, setRecorder] = useState<VoiceRecorder | null>(null);
  const [elapsed, setElapsed] = useState("0:00");
  const [isCutOff, setCutOff] = useState(false);
  const fail = useEffectEvent((failure: unknown) => onFailure(microphoneFailureText(failure)));

  useEffect(() => {
    fetchUploadCode();
    const mounted = new AbortController();
    // A sign-out may wait long for the server, with the page still there.
    const wanted = AbortSignal.any([mounted.signal, loginSignal(app)]);
    startVoiceRecorder(wanted).then(setRecorder, (failure: unknown) => wanted.aborted || fail(failure));
    return () => mounted.abort();
  }, [app]);

  useEffect(() => {
    if (!recorder) return;
    const timer = setInterval(() => {
      setElapsed(formatElapsed(recorder.elapsedMs()));
      setCutOff(recorder.isCutOff());
    }, TICK_MS);
    return () => clearInterval(timer);
  }, [recorder]);

  function send() {
    const note = recorder?.take();
    if (note) onSend(note);
  }

  return (
    <div className="recordingBar" data-live={(recorder && !isCutOff) || undefined}>
      <i />
      <span role="status">
        {isCutOff ? "Микрофон отключился" : recorder ? "Запись голосового" : "Включаем микрофон…"}
      </span>
      {recorder && <span role="timer">{elapsed}</span>}
      <Button variant="quiet" onClick={onClose}>
        Отмена
      </Button>
      {/* It lies where the microphone button was, and neither a double click nor a held key is a wish to send. */}
      <Button
        variant="speak"
        autoFocus
        aria-disabled={!recorder}
        onKeyDown={(event) => event.repeat && event.key === "Enter" && event.preventDefault()}
        onClick={(event) => event.detail < 2 && send()}
      >
        Отправить
      </Button>
    </div>
  );
}
