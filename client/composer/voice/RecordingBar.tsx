import { useEffect, useState } from "react";
import { fetchUploadCode } from "../../conversations/sending/fetchUploadCode.ts";
import { formatElapsed } from "../../core/dates/durationTexts.ts";
import { useAskBeforeUnload } from "../../frame/forms/useAskBeforeUnload.ts";
import { Button } from "../../look/controls/Button.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import { voiceNotes } from "./voiceNotes.ts";
import "./RecordingBar.css";

interface RecordingBarProps {
  /** It stands in the field's place, and takes the focus as that would. */
  isInComposer?: boolean;
  onSent?(): void;
  onClose(): void;
}

const TICK_MS = 250;
const STATE_TEXTS = { live: "Запись голосового", stopped: "Запись остановлена", cutOff: "Микрофон отключился" };

/** Shows the voice note that is being recorded. The recording goes on when this is taken away. */
export function RecordingBar({ isInComposer, onSent, onClose }: RecordingBarProps) {
  const app = useApp();
  const { conversationId, recorder } = useSlice(voiceNotes, (state) => state);
  const state = recorder?.state();
  useTicks(recorder !== null);
  useAskBeforeUnload(true);
  useEffect(fetchUploadCode, []);

  function send() {
    const note = recorder?.take();
    if (!note) return;
    void app.do.sending.sendMessage(conversationId, { kind: "voice", ...note });
    onClose();
    onSent?.();
  }

  return (
    <div className="recordingBar" data-live={state === "live" || undefined}>
      <i />
      <span role="status">{state ? STATE_TEXTS[state] : "Включаем микрофон…"}</span>
      {recorder && <span role="timer">{formatElapsed(recorder.elapsedMs())}</span>}
      <Button variant="quiet" onClick={onClose}>
        Отмена
      </Button>
      {/* It lies where the microphone button was, and a held key is no wish to send. */}
      <Button
        variant="speak"
        autoFocus={isInComposer}
        aria-disabled={!recorder}
        onKeyDown={(event) => {
          // Whoever writes on has pressed the microphone by mistake, and the space after the word would send.
          if (/^\S$/.test(event.key)) event.currentTarget.blur();
          if (event.repeat && event.key === "Enter") event.preventDefault();
        }}
        onClick={send}
      >
        Отправить
      </Button>
    </div>
  );
}

function useTicks(running: boolean) {
  const [, redraw] = useState(0);
  useEffect(() => {
    if (!running) return;
    const timer = setInterval(() => redraw((count) => count + 1), TICK_MS);
    return () => clearInterval(timer);
  }, [running]);
}
