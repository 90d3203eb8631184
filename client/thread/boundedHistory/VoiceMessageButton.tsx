import { formatElapsed } from "../../core/dates/durationTexts.ts";
import { PlayGlyph } from "../../look/icons/glyphs.ts";
import type { MessageVoice } from "../../records/message.ts";
import { useApp } from "../../runtime/context.ts";
import { voiceDock } from "./voiceDock.ts";
import "./voice.css";

/** Stands where the player is in a thread that keeps all its rows. */
export function VoiceMessageButton({ id, voice }: { id: string; voice: MessageVoice }) {
  const app = useApp();
  const play = () => app.slice(voiceDock).set(({ presses }) => ({ message: { id, voice }, presses: presses + 1 }));
  return (
    <button type="button" className="voiceMessageButton" onClick={play}>
      <span>
        <PlayGlyph />
      </span>
      Слушать голосовое сообщение
      {voice.duration_ms > 0 && <small>{formatElapsed(voice.duration_ms)}</small>}
    </button>
  );
}
