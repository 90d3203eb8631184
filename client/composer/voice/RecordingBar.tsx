import { useEffect, useEffectEvent, useRef, useState, type KeyboardEvent } from "react";
import { composerField } from "../../conversations/drafts/composerState.ts";
import { fetchUploadCode } from "../../conversations/sending/fetchUploadCode.ts";
import { formatElapsed } from "../../core/dates/durationTexts.ts";
import { Button } from "../../look/controls/Button.tsx";
import { useApp } from "../../runtime/context.ts";
import { findRecording, finishVoiceNote, requestIdOfNote, startRecording } from "./recordings.ts";
import { closeVoiceNote, type OpenVoiceNote } from "./voiceNotes.ts";
import { microphoneFailureText } from "./voiceRecorder.ts";
import "./RecordingBar.css";

interface RecordingBarProps {
  note: OpenVoiceNote;
  onSent?(): void;
  /** Without it, the page tells of a microphone that was refused. */
  onFailure?(text: string): void;
}

const TICK_MS = 250;
const STATE_TEXTS = { live: "Запись голосового", stopped: "Запись остановлена", cutOff: "Микрофон отключился" };

/** Shows a voice note, and starts its recording if it is new. It goes on when this is taken away. */
export function RecordingBar({ note, onSent, onFailure }: RecordingBarProps) {
  const app = useApp();
  const tell = onFailure ?? app.do.status.setErrorText;
  // Who comes back to a chat may be about to write, and Enter must not send what waits there.
  const [isNew] = useState(() => !findRecording(note));
  const [recorder, setRecorder] = useState(() => findRecording(note)?.recorder ?? null);
  const state = recorder?.state();
  const bar = useRef<HTMLDivElement>(null);
  const hasWritten = useRef(false);
  useTicks(recorder !== null);
  const fail = useEffectEvent((failure: unknown) => {
    closeVoiceNote(app, note);
    const isGivenUp = failure instanceof DOMException && failure.name === "AbortError";
    if (!isGivenUp) tell(microphoneFailureText(failure));
  });

  useEffect(() => {
    fetchUploadCode();
    let isShown = true;
    const { started } = findRecording(note) ?? startRecording(app, note);
    started.then(
      (granted) => isShown && setRecorder(granted),
      (failure: unknown) => isShown && fail(failure),
    );
    return () => void (isShown = false);
  }, [app, note]);

  // In the composer it takes the field's place for whoever opens the chat, but not out of a search.
  const takesFocus = useEffectEvent(
    () => isNew || (onSent && !document.activeElement?.matches(":is(input, textarea):not([hidden] *)")),
  );
  useEffect(() => {
    if (takesFocus()) bar.current?.focus();
  }, []);

  /** Whoever writes on, and looks up only later, means the field that this covers, with the Enter too. */
  function onKeyDown(event: KeyboardEvent) {
    const { key, ctrlKey, metaKey, altKey } = event;
    const isEnter = key === "Enter";
    if (event.target !== bar.current || ctrlKey || metaKey || altKey || (key.length > 1 && !isEnter)) return;
    event.preventDefault();
    if (isEnter) {
      // The key may still be down from the microphone button.
      if (event.repeat) return;
      // Or the words that are typed next would run into these.
      if (hasWritten.current) app.resource(composerField).current?.insertText("\n");
      else if (isNew) send();
    } else if (key !== " " || hasWritten.current) {
      hasWritten.current = true;
      app.resource(composerField).current?.insertText(key);
    }
  }

  function send() {
    const taken = recorder?.take();
    if (!taken) return;
    const clientRequestId = requestIdOfNote(note);
    void app.do.sending.sendMessage(note.conversationId, { kind: "voice", ...taken, clientRequestId });
    finishVoiceNote(app, note);
    onSent?.();
  }

  return (
    <div
      ref={bar}
      className="recordingBar"
      role="group"
      aria-label="Голосовое сообщение"
      tabIndex={-1}
      data-live={state === "live" || undefined}
      onKeyDown={onKeyDown}
    >
      <i />
      <span role="status">{state ? STATE_TEXTS[state] : "Включаем микрофон…"}</span>
      {recorder && <span role="timer">{formatElapsed(recorder.elapsedMs())}</span>}
      <Button variant="quiet" onClick={() => finishVoiceNote(app, note)}>
        Отмена
      </Button>
      {/* It lies where the microphone button was, and a double click is no wish to send. */}
      <Button variant="speak" aria-disabled={!recorder} onClick={(event) => event.detail < 2 && send()}>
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
