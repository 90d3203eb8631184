import { useEffect, useRef, type Ref } from "react";
import { useStore } from "zustand";
import { useMediaAddress } from "../../../content/media/useMediaAddress.ts";
import { Button } from "../../../look/controls/Button.tsx";
import { IconButton } from "../../../look/controls/IconButton.tsx";
import { PillSelect } from "../../../look/controls/PillSelect.tsx";
import { Slider } from "../../../look/controls/Slider.tsx";
import { CloseGlyph, GripGlyph, PauseGlyph, PlayGlyph, VideoCameraGlyph } from "../../../look/icons/glyphs.ts";
import { useDraggablePosition } from "../../../look/overlays/useDraggablePosition.ts";
import { formatMinutesSeconds } from "../recapTexts.ts";
import type { RecapView } from "../viewer/RecapView.ts";
import "./RecapPlayback.css";

const SKIP_SECONDS = 15;
const RATES = [0.75, 1, 1.5, 2];

/** One element plays sound and picture; the window over the recap only shows it. */
export function RecapPlayback({ view, assetToken }: { view: RecapView; assetToken: string }) {
  const { player } = view;
  const { src, failed, onError, retry } = useMediaAddress(view.doc.media_url, assetToken);
  const videoShown = useStore(view.store, (state) => state.videoShown);
  const toggle = useRef<HTMLButtonElement>(null);
  const floating = useDraggablePosition<HTMLElement>();
  useEffect(() => {
    if (!failed) player.recover();
  }, [player, src, failed]);

  function hideVideo() {
    view.showVideo(false);
    toggle.current?.focus();
  }

  return (
    <>
      <div className="recapVideoLayer">
        <section
          ref={floating.ref}
          className="recapVideo"
          aria-label="Видео встречи"
          style={floating.style}
          hidden={!videoShown}
        >
          <header>
            <button
              type="button"
              className="recapVideoGrip"
              aria-label="Переместить видео"
              title="Перетащите видео или используйте клавиши со стрелками"
              {...floating.grip}
            >
              <GripGlyph size="small" />
            </button>
            <strong>Видео встречи</strong>
            <IconButton icon={CloseGlyph} size="small" label="Свернуть видео" onClick={hideVideo} />
          </header>
          <video
            ref={player.attach}
            src={src}
            aria-label="Запись встречи"
            preload="metadata"
            playsInline
            controls={videoShown}
            tabIndex={videoShown ? 0 : -1}
            {...player.listeners}
            onError={onError}
          />
        </section>
      </div>
      <PlayerBar view={view} failed={failed} onRetry={retry} toggle={toggle} />
    </>
  );
}

interface PlayerBarProps {
  view: RecapView;
  failed: boolean;
  onRetry(): void;
  /** Shows and hides the video. */
  toggle: Ref<HTMLButtonElement>;
}

function PlayerBar({ view, failed, onRetry, toggle }: PlayerBarProps) {
  const { player } = view;
  const playing = useStore(player.store, (state) => state.playing) && !failed;
  const refusal = useStore(player.store, (state) => state.error);
  const videoShown = useStore(view.store, (state) => state.videoShown);
  const topic = useStore(
    player.store,
    ({ time }) => view.index.topicOf(view.index.turnAt(time)?.id)?.title ?? "Запись встречи",
  );
  const error = failed ? "Запись недоступна. Расшифровка сохранена." : refusal;
  const hint = view.doc.timing === "verified" ? "" : "Метки из расшифровки · синхронизация со звуком не проверена";

  function togglePlaying() {
    if (failed) onRetry();
    player.setPlaying(!playing);
  }

  return (
    <footer className="recapPlayer">
      <IconButton
        icon={playing ? PauseGlyph : PlayGlyph}
        variant="speak"
        label={playing ? "Приостановить запись" : "Воспроизвести запись"}
        onClick={togglePlaying}
      />
      <span className="recapPlayerTitle">
        <strong title={topic}>{topic}</strong>
        {error ? <small role="alert">{error}</small> : hint && <small>{hint}</small>}
      </span>
      <Button
        ref={toggle}
        size="small"
        variant={videoShown ? undefined : "quiet"}
        icon={VideoCameraGlyph}
        aria-expanded={videoShown}
        onClick={() => view.showVideo(!videoShown)}
      >
        {videoShown ? "Скрыть видео" : "Видео"}
      </Button>
      <PlayerPosition view={view} />
    </footer>
  );
}

/** The one part that changes several times a second. */
function PlayerPosition({ view: { player } }: { view: RecapView }) {
  const time = useStore(player.store, (state) => state.time);
  const duration = useStore(player.store, (state) => state.duration);
  const rate = useStore(player.store, (state) => state.rate);
  return (
    <div className="recapPlayerPosition">
      <Button size="small" variant="quiet" onClick={() => player.seek(time - SKIP_SECONDS)}>
        −15 с
      </Button>
      <time>{formatMinutesSeconds(time)}</time>
      <Slider
        label="Позиция записи"
        hideLabel
        min={0}
        max={duration}
        step={0.1}
        value={Math.min(time, duration)}
        onChange={(seconds) => player.seek(seconds)}
      />
      <Button size="small" variant="quiet" onClick={() => player.seek(time + SKIP_SECONDS)}>
        +15 с
      </Button>
      <PillSelect
        label="Скорость воспроизведения"
        hideLabel
        value={rate}
        onChange={({ target }) => player.setRate(Number(target.value))}
      >
        {RATES.map((each) => (
          <option key={each} value={each}>
            {each}×
          </option>
        ))}
      </PillSelect>
    </div>
  );
}
