import { useEffect, useLayoutEffect, useRef, useState } from "react";
import type { VideoPlayerPayload } from "../../../../shared/desktop/bridge.ts";
import { normalizeVideoPlayerPayload } from "../../../../shared/desktop/videoPlayerPayload.ts";
import { isDesktop } from "../../../core/desktop/bridge.ts";
import { desktopCloseCurrentWindow, desktopGetVideoPlayerPayload } from "../../../core/desktop/windows.ts";
import { logLayoutMetrics } from "./logLayoutMetrics.ts";
import { decodeBase64UrlText, resumePosition } from "./videoPlayerRules.ts";
import "./DesktopVideoPlayerPage.css";

const SPEEDS = [1, 1.5, 2];

/** A page of its own, over a whole display. Addresses and file names stay out of its log. */
export function DesktopVideoPlayerPage() {
  const [payload, setPayload] = useState<VideoPlayerPayload | null>(null);
  useEffect(() => void readPayload().then(setPayload), []);

  useLayoutEffect(() => void (document.documentElement.dataset.theme = "dark"), []);

  if (!payload) return null;
  const name = payload.filename || "Видео";
  return (
    <main className="videoPlayerWindow">
      {payload.url ? (
        <Player payload={payload} name={name} />
      ) : (
        <p role="alert">Не удалось получить источник видео для fullscreen-плеера.</p>
      )}
      <button
        type="button"
        className="videoPlayerClose"
        aria-label={`Закрыть ${name}`}
        onClick={() => void desktopCloseCurrentWindow()}
      >
        Закрыть
      </button>
    </main>
  );
}

function Player({ payload, name }: { payload: VideoPlayerPayload; name: string }) {
  const video = useRef<HTMLVideoElement>(null);
  const [rate, setRate] = useState(payload.playbackRate);
  const [hasFailed, setHasFailed] = useState(false);
  useEffect(() => (video.current ? logLayoutMetrics(video.current) : undefined), []);

  function start(element: HTMLVideoElement) {
    const { muted, volume } = payload;
    const position = resumePosition(payload.currentTime, element.duration);
    Object.assign(element, { volume, playbackRate: rate });
    if (position > 0 && Math.abs(element.currentTime - position) > 0.1) element.currentTime = position;
    console.info("[desktop-video-player] attempting playback", JSON.stringify({ position, volume, muted, rate }));
    element.play().catch((error: unknown) => console.error("[desktop-video-player] play failed", error));
  }

  function chooseSpeed(speed: number) {
    if (video.current) video.current.playbackRate = speed;
    setRate(speed);
  }

  if (hasFailed) return <p role="alert">Не удалось воспроизвести видео. Проверьте соединение и откройте его снова.</p>;
  return (
    <>
      <video
        ref={video}
        src={payload.url}
        title={name}
        lang="ru"
        controls
        autoPlay
        muted={payload.muted}
        playsInline
        onLoadedMetadata={({ currentTarget }) => start(currentTarget)}
        onRateChange={({ currentTarget }) => setRate(currentTarget.playbackRate)}
        onError={() => setHasFailed(true)}
      />
      <div className="videoPlayerSpeeds" role="group" aria-label="Скорость воспроизведения">
        {SPEEDS.map((speed) => (
          <button key={speed} type="button" aria-pressed={speed === rate} onClick={() => chooseSpeed(speed)}>
            {speed}×
          </button>
        ))}
      </div>
    </>
  );
}

async function readPayload(): Promise<VideoPlayerPayload> {
  const query = new URLSearchParams(location.search);
  const asked = normalizeVideoPlayerPayload({
    url: decodeBase64UrlText(query.get("src"), ""),
    filename: decodeBase64UrlText(query.get("filename"), ""),
  });
  if (!isDesktop()) {
    console.info("[desktop-video-player] desktop bridge unavailable");
    return asked;
  }
  const kept = await desktopGetVideoPlayerPayload();
  console.info("[desktop-video-player] payload fetched", JSON.stringify({ hasUrl: kept.url !== "" }));
  return kept.url ? { ...kept, filename: kept.filename || asked.filename } : asked;
}
