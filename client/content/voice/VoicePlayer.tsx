import { useEffect, useRef, useState, type CSSProperties } from "react";
import { formatElapsed } from "../../core/dates/durationTexts.ts";
import { PauseGlyph, PlayGlyph } from "../../look/icons/glyphs.ts";
import { registerPlayer } from "../media/players.ts";
import { useMediaAddress } from "../media/useMediaAddress.ts";
import "./VoicePlayer.css";

interface VoicePlayerProps {
  url: string;
  token: string;
  /** Zero where the server does not know it. */
  durationMs: number;
  /** Each new number starts it from outside. */
  plays?: number;
}

/** Nothing is fetched before the first press. */
export function VoicePlayer({ url, token, durationMs, plays = 0 }: VoicePlayerProps) {
  const ref = useRef<HTMLAudioElement>(null);
  const address = useMediaAddress(url, token);
  const [playing, setPlaying] = useState(plays > 0);
  const [startedBy, setStartedBy] = useState(plays);
  if (plays !== startedBy) {
    setStartedBy(plays);
    setPlaying(true);
  }
  const [seconds, setSeconds] = useState(0);
  const [ownLength, setOwnLength] = useState(0);
  const length = durationMs / 1000 || ownLength;
  const passed = formatElapsed(seconds * 1000);
  const whole = length > 0 && formatElapsed(length * 1000);
  const { src, failed } = address;

  // A new address, or a new try at the old one, goes on from where the sound stopped.
  const position = useRef(0);
  useEffect(() => {
    const audio = ref.current;
    if (!audio || !playing || failed || !src) return;
    if (audio.error) audio.load();
    if (audio.readyState === 0) audio.currentTime = position.current;
    // A source that fails is told by the element's error, and a pause that came first is no failure.
    audio.play().catch((error: unknown) => console.debug("[voice] playing did not begin", error));
    return () => audio.pause();
  }, [playing, failed, src]);

  useEffect(() => registerPlayer(ref.current), []);

  function moveTo(time: number) {
    position.current = time;
    setSeconds(time);
  }

  function toggle() {
    if (failed) address.retry();
    setPlaying(failed || !playing);
  }

  const sounds = playing && !failed;
  return (
    <div className="voicePlayer">
      <audio
        ref={ref}
        src={src}
        preload="none"
        onPlay={() => setPlaying(true)}
        onPause={({ currentTarget }) => currentTarget.paused && !currentTarget.error && setPlaying(false)}
        onDurationChange={({ currentTarget }) =>
          setOwnLength(Number.isFinite(currentTarget.duration) ? currentTarget.duration : 0)
        }
        onTimeUpdate={({ currentTarget }) => currentTarget.readyState > 0 && moveTo(currentTarget.currentTime)}
        onEnded={() => moveTo(0)}
        onError={address.onError}
      />
      <button
        type="button"
        aria-label={sounds ? "Пауза" : "Слушать голосовое сообщение"}
        disabled={!src}
        onClick={toggle}
      >
        {sounds ? <PauseGlyph /> : <PlayGlyph />}
      </button>
      <input
        type="range"
        aria-label="Место в записи"
        aria-valuetext={whole ? `${passed} из ${whole}` : passed}
        max={length}
        step="any"
        value={seconds}
        style={{ "--played": length > 0 ? Math.min(seconds / length, 1) : 0 } as CSSProperties}
        onChange={({ target }) => {
          moveTo(target.valueAsNumber);
          if (ref.current) ref.current.currentTime = target.valueAsNumber;
        }}
      />
      {failed ? (
        <small role="alert">Не удалось воспроизвести запись.</small>
      ) : (
        <small>{[(sounds || seconds > 0) && passed, whole].filter(Boolean).join(" / ")}</small>
      )}
    </div>
  );
}
