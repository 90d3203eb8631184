import { useEffect, useRef, type SyntheticEvent } from "react";
import { registerPlayer } from "./players.ts";

interface VideoProps {
  src: string | undefined;
  title: string;
  playbackRate: number;
  /** Asked once the video's length is known. */
  initialTime(): number;
  onPositionChange(seconds: number): void;
  onError(): void;
}

/** Until the page closes: whoever has muted one video would be startled by the next. */
const sound = { volume: 1, muted: false };

/** Plays at once. Its own full-screen button is left out: on the desktop only the window can fill the screen. */
export function DesktopAwareVideo({ src, title, playbackRate, initialTime, onPositionChange, onError }: VideoProps) {
  const ref = useRef<HTMLVideoElement>(null);
  useEffect(() => {
    // Loading a source puts the rate back to the default one.
    if (ref.current) Object.assign(ref.current, sound, { playbackRate, defaultPlaybackRate: playbackRate });
  }, [playbackRate]);

  useEffect(() => registerPlayer(ref.current), []);

  function resume({ currentTarget: video }: SyntheticEvent<HTMLVideoElement>) {
    const time = initialTime();
    if (time > 0 && Number.isFinite(video.duration)) {
      video.currentTime = Math.min(time, Math.max(video.duration - 0.1, 0));
    }
  }

  function report({ currentTarget: video }: SyntheticEvent<HTMLVideoElement>) {
    if (video.readyState > 0) onPositionChange(video.currentTime);
  }

  return (
    <video
      ref={ref}
      src={src}
      aria-label={title}
      lang="ru"
      autoPlay
      controls
      controlsList="nofullscreen"
      playsInline
      onLoadedMetadata={resume}
      onTimeUpdate={report}
      onPause={report}
      onVolumeChange={({ currentTarget: { volume, muted } }) => Object.assign(sound, { volume, muted })}
      onError={onError}
    />
  );
}
