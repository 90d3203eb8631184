import { useEffect, useEffectEvent, useRef, useState, type CSSProperties } from "react";
import { isHeicAttachment } from "../../../core/media/heic.ts";
import { mediaUrl } from "../../../core/media/mediaUrl.ts";
import { classNames } from "../../../look/classNames.ts";
import { IconButton } from "../../../look/controls/IconButton.tsx";
import { glyph } from "../../../look/icons/glyph.tsx";
import {
  AlertGlyph,
  CheckGlyph,
  ChevronLeftGlyph,
  ChevronRightGlyph,
  CollapseGlyph,
  CopyGlyph,
  DownloadGlyph,
  ExpandGlyph,
} from "../../../look/icons/glyphs.ts";
import { EmptyState } from "../../../look/status/EmptyState.tsx";
import { Spinner } from "../../../look/status/Spinner.tsx";
import { speak } from "../../../look/status/speak.ts";
import { Toast } from "../../../look/status/Toast.tsx";
import { decodeFileName } from "../../contentTexts.ts";
import { copyImageFromUrl } from "../../media/copyImageFromUrl.ts";
import { DesktopAwareVideo } from "../../media/DesktopAwareVideo.tsx";
import { useHeicImageUrl } from "../../media/useHeicImageUrl.ts";
import { useMediaAddress } from "../../media/useMediaAddress.ts";
import { videoPlaybackSource } from "../../media/videoPlaybackSource.ts";
import { useDownload } from "../useDownload.ts";
import { ViewerFrame, ViewerHeader, type ViewerProps } from "../ViewerFrame.tsx";
import { ZoomStepper } from "../ZoomStepper.tsx";
import { Filmstrip, smallPictureUrl } from "./Filmstrip.tsx";
import { useFullscreen } from "./useFullscreen.ts";
import { usePictureView } from "./usePictureView.ts";
import { useStageGestures } from "./useStageGestures.ts";
import { useViewerControls } from "./useViewerControls.ts";
import "../../media/media.css";
import "./MediaViewer.css";

const SPEEDS = [1, 1.5, 2];
const COPIED = "Изображение скопировано.";
const COPY_NOTICE_MS = 3000;
const ARROW_STEPS: Partial<Record<string, number>> = { ArrowLeft: -1, ArrowRight: 1 };

const RotateGlyph = glyph({
  line: "M6.8 10h5a3 3 0 0 1 3 3v4.4a3 3 0 0 1-3 3h-5a3 3 0 0 1-3-3V13a3 3 0 0 1 3-3zM11.6 5h2.6a6 6 0 0 1 6 6v1.4M17.8 10.4l2.4 2.4 2.2-2.4",
});

/** Pictures and video, dark in every theme. */
export function MediaViewer(props: ViewerProps) {
  const { viewer, item, assetToken, onClose, onShow } = props;
  const { items, index } = viewer;
  const { attachment } = item;
  const { id } = attachment;
  const isPicture = attachment.kind !== "video";
  const name = decodeFileName(attachment.filename);

  const card = useRef<HTMLDivElement>(null);
  const stage = useRef<HTMLDivElement>(null);
  const [positions] = useState(() => new Map<string, number>());
  const [speed, setSpeed] = useState(1);
  const address = useMediaAddress(videoPlaybackSource(attachment), assetToken);
  const { filename, mime_type: mimeType } = attachment;
  const shownUrl = useHeicImageUrl({ ...address, src: isPicture ? address.src : undefined }, filename, mimeType);
  const view = usePictureView(stage, attachment, isPicture);
  const fullscreen = useFullscreen(card);
  const controls = useViewerControls(id, fullscreen.active);
  const { swipeOffset, handlers } = useStageGestures(view, () => isPicture && controls.toggle(), onClose);
  const download = useDownload(attachment, assetToken);
  const copy = useCopy(id, shownUrl);
  const failure = download.error || (copy.outcome === "error" ? "Не удалось скопировать изображение." : "");
  const thumbnail = mediaUrl(attachment.thumbnail_url, assetToken);
  const glow = mediaUrl(smallPictureUrl(attachment), assetToken);
  // The browser moves an enlarged picture that has the focus with the same keys.
  useGallerySteps(props, (target) => view.zoom > 1 && target === stage.current);

  function escape() {
    if (fullscreen.active) void fullscreen.toggle();
    else if (!fullscreen.justLeft()) onClose();
  }

  function body() {
    if (address.failed) {
      const picture = isHeicAttachment({ filename, mimeType }) ? "HEIC-изображение" : "изображение";
      const title = isPicture ? `Не удалось открыть ${picture}.` : "Не удалось воспроизвести видео.";
      return <EmptyState role="alert" icon={AlertGlyph} title={title} text="Попробуйте скачать файл." />;
    }
    if (!isPicture) {
      return (
        <DesktopAwareVideo
          key={`${id} ${address.src}`}
          src={address.src}
          title={name}
          playbackRate={speed}
          initialTime={() => positions.get(id) ?? 0}
          onPositionChange={(seconds) => positions.set(id, seconds)}
          onError={address.onError}
        />
      );
    }
    if (!shownUrl) {
      return (
        <EmptyState role="status" title={address.src ? "Подготовка HEIC-изображения…" : "Загрузка…"}>
          <Spinner />
        </EmptyState>
      );
    }
    const isOnSide = view.rotation % 180 !== 0;
    return (
      <div
        key={`${id} ${view.rotation}`}
        className={classNames("viewerPicture", isOnSide && "viewerPicture-onSide")}
        style={{ "--zoom": view.zoom, "--rotation": `${view.rotation}deg` } as CSSProperties}
      >
        {/* The chat has loaded the thumbnail: it stands in until the picture itself has come. */}
        {thumbnail && <img src={thumbnail} alt="" draggable={false} />}
        <img
          src={shownUrl}
          alt={name}
          draggable={false}
          onLoad={({ currentTarget: { dataset, parentElement, naturalWidth, naturalHeight } }) => {
            dataset.loaded = "";
            const [width, height] = isOnSide ? [naturalHeight, naturalWidth] : [naturalWidth, naturalHeight];
            parentElement?.style.setProperty("--ratio", `${width / height}`);
          }}
          onError={address.onError}
        />
      </div>
    );
  }

  const swiped = `translateY(${swipeOffset}px) scale(${Math.max(0.94, 1 - swipeOffset / 2400)})`;
  return (
    <ViewerFrame
      ref={card}
      className={classNames("viewer-media", fullscreen.active && "viewer-full", !controls.visible && "viewer-bare")}
      data-theme="dark"
      style={swipeOffset > 0 ? { transform: swiped, transition: "none" } : undefined}
      onClose={onClose}
      onEscape={escape}
    >
      {glow && !address.failed && <img key={glow} className="viewerGlow" src={glow} alt="" />}
      <ViewerHeader
        {...props}
        details={[item.originLabel, `${index + 1} / ${items.length}`].filter(Boolean).join(" · ")}
      >
        {isPicture ? (
          <>
            <ZoomStepper zoom={view.zoom} maxZoom={view.maxZoom} subject="изображение" onZoom={view.setZoom} />
            <IconButton
              icon={RotateGlyph}
              label="Повернуть изображение"
              title="Повернуть на 90°"
              disabled={!shownUrl}
              onClick={view.rotate}
            />
            <IconButton
              icon={copy.outcome === "copied" ? CheckGlyph : CopyGlyph}
              label="Копировать"
              title="Копировать изображение"
              disabled={!shownUrl}
              onClick={copy.start}
            />
          </>
        ) : (
          <div className="segments" role="group" aria-label="Скорость воспроизведения">
            {SPEEDS.map((rate) => (
              <button
                key={rate}
                type="button"
                className="segment"
                aria-pressed={rate === speed}
                onClick={() => setSpeed(rate)}
              >
                {rate}×
              </button>
            ))}
          </div>
        )}
        <IconButton
          icon={fullscreen.active ? CollapseGlyph : ExpandGlyph}
          label={fullscreen.active ? "Выйти из полноэкранного режима" : "Во весь экран"}
          onClick={fullscreen.toggle}
        />
        <IconButton icon={DownloadGlyph} label="Скачать" busy={download.busy} onClick={download.start} />
      </ViewerHeader>
      <div className="viewerStage">
        <div ref={stage} className={classNames("viewerBody", view.zoom > 1 && "viewerBody-pannable")} {...handlers}>
          {body()}
        </div>
        {items.length > 1 && (
          <>
            <IconButton
              className="viewerArrow viewerArrow-previous"
              icon={ChevronLeftGlyph}
              label="Предыдущее вложение"
              disabled={index === 0}
              onClick={() => onShow(index - 1)}
            />
            <IconButton
              className="viewerArrow viewerArrow-next"
              icon={ChevronRightGlyph}
              label="Следующее вложение"
              disabled={index === items.length - 1}
              onClick={() => onShow(index + 1)}
            />
          </>
        )}
        {failure ? (
          <Toast role="alert" icon={AlertGlyph}>
            {failure}
          </Toast>
        ) : (
          copy.outcome === "copied" && <Toast icon={CheckGlyph}>{COPIED}</Toast>
        )}
      </div>
      {items.length > 1 && <Filmstrip {...props} />}
    </ViewerFrame>
  );
}

/** The arrow keys step through the gallery, and the pictures to either side are fetched ahead. */
function useGallerySteps(
  { viewer: { items, index }, assetToken, onShow }: ViewerProps,
  needsKeys: (target: EventTarget | null) => boolean,
) {
  const step = useEffectEvent((event: KeyboardEvent) => {
    const distance = ARROW_STEPS[event.key];
    // A player that holds the focus seeks with them.
    if (!distance || event.target instanceof HTMLVideoElement || needsKeys(event.target)) return;
    event.preventDefault();
    onShow(index + distance);
  });
  useEffect(() => {
    addEventListener("keydown", step, true);
    return () => removeEventListener("keydown", step, true);
  }, []);

  useEffect(() => {
    for (const neighbour of [items[index - 1], items[index + 1]]) {
      if (neighbour?.attachment.kind !== "image") continue;
      const { url, filename, mime_type } = neighbour.attachment;
      if (url && !isHeicAttachment({ filename, mimeType: mime_type }))
        new Image().src = mediaUrl(url, assetToken) ?? url;
    }
  }, [items, index, assetToken]);
}

function useCopy(itemId: string, address: string) {
  const [last, setLast] = useState<{ itemId: string; outcome: "copied" | "error" }>();
  useEffect(() => {
    if (last?.outcome !== "copied") return;
    const timer = setTimeout(() => setLast(undefined), COPY_NOTICE_MS);
    return () => clearTimeout(timer);
  }, [last]);
  return {
    outcome: last?.itemId === itemId ? last.outcome : undefined,
    async start() {
      setLast(undefined);
      const isCopied = await copyImageFromUrl(address);
      setLast({ itemId, outcome: isCopied ? "copied" : "error" });
      if (isCopied) speak(COPIED);
    },
  };
}
