import type { CSSProperties, ReactNode, SyntheticEvent } from "react";
import { CONTENT_NAMES } from "../../core/messageText/messagePreviewRules.ts";
import { ImageGlyph, PlayGlyph, VideoCameraGlyph } from "../../look/icons/glyphs.ts";
import { Spinner } from "../../look/status/Spinner.tsx";
import type { Attachment } from "../../records/message.ts";
import { useSlice } from "../../runtime/context.ts";
import { decodeFileName, withFileSize } from "../contentTexts.ts";
import { runningDownloads } from "../downloads/downloadMessageAttachments.ts";
import { useHeicImageUrl } from "./useHeicImageUrl.ts";
import { useMediaAddress } from "./useMediaAddress.ts";
import { videoPlaybackSource } from "./videoPlaybackSource.ts";

interface PictureProps {
  attachment: Attachment;
  accessToken: string;
  onSize(width: number, height: number): void;
}

interface TileProps extends PictureProps {
  /** How many more items the album has than it shows. */
  overflowCount: number;
  style?: CSSProperties;
  onOpen(): void;
}

const FIRST_FRAME_SECONDS = 0.1;

export function MessageMediaTile({ overflowCount, style, onOpen, ...picture }: TileProps) {
  const { id, kind, filename, size_bytes } = picture.attachment;
  const isSaving = useSlice(runningDownloads, ({ ids }) => ids.includes(id));
  const name = decodeFileName(filename);
  return (
    <button
      type="button"
      className="messageMediaTile"
      style={style}
      aria-label={name || CONTENT_NAMES[kind]}
      title={withFileSize(name, size_bytes)}
      onClick={onOpen}
    >
      {kind === "video" ? <VideoStill {...picture} /> : <Picture {...picture} />}
      {kind === "video" && <span className="mediaTileName">{name}</span>}
      {isSaving && (
        <span className="mediaPlayMark">
          <Spinner />
        </span>
      )}
      {overflowCount > 0 && <span className="mediaTileOverflow">+{overflowCount}</span>}
    </button>
  );
}

function Picture({ attachment, accessToken, onSize }: PictureProps) {
  const address = useMediaAddress(attachment.thumbnail_url || attachment.url, accessToken);
  const url = useHeicImageUrl(address, attachment.filename, attachment.mime_type);
  if (url) return <TileImage src={url} onSize={onSize} onError={address.onError} />;
  return <TileNote icon={<ImageGlyph />} text={address.failed ? "Не удалось открыть" : "Загрузка…"} />;
}

/** The server's preview picture where there is one, else the video's own first frame. */
function VideoStill({ attachment, accessToken, onSize }: PictureProps) {
  const poster = useMediaAddress(attachment.thumbnail_url, accessToken);
  const video = useMediaAddress(videoPlaybackSource(attachment), accessToken);
  if (video.failed) return <TileNote icon={<VideoCameraGlyph />} text="Не удалось открыть" />;

  function showFirstFrame({ currentTarget: element }: SyntheticEvent<HTMLVideoElement>) {
    onSize(element.videoWidth, element.videoHeight);
    if (element.duration > 0 && element.currentTime === 0) {
      element.currentTime = Math.min(FIRST_FRAME_SECONDS, Math.max(element.duration - 0.01, 0));
    }
  }

  return (
    <>
      {poster.src && !poster.failed ? (
        <TileImage src={poster.src} onSize={onSize} onError={poster.onError} />
      ) : (
        <video
          src={video.src}
          preload="metadata"
          muted
          playsInline
          disablePictureInPicture
          onLoadedMetadata={showFirstFrame}
          onError={video.onError}
        />
      )}
      <span className="mediaPlayMark">
        <PlayGlyph />
      </span>
    </>
  );
}

function TileImage({ src, onSize, onError }: { src: string; onSize: PictureProps["onSize"]; onError(): void }) {
  return (
    <img
      src={src}
      alt=""
      loading="lazy"
      decoding="async"
      draggable={false}
      onLoad={({ currentTarget }) => {
        currentTarget.dataset.loaded = "";
        onSize(currentTarget.naturalWidth, currentTarget.naturalHeight);
      }}
      onError={onError}
    />
  );
}

export function TileNote({ icon, text }: { icon: ReactNode; text: string }) {
  return (
    <span className="mediaTileNote">
      {icon}
      {text}
    </span>
  );
}
