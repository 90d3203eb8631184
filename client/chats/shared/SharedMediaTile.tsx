import { useState } from "react";
import { useHeicImageUrl } from "../../content/media/useHeicImageUrl.ts";
import { useMediaAddress } from "../../content/media/useMediaAddress.ts";
import { videoPlaybackSource } from "../../content/media/videoPlaybackSource.ts";
import { minutesAndSeconds } from "../../core/dates/durationTexts.ts";
import { ImageGlyph, PlayGlyph } from "../../look/icons/glyphs.ts";
import { useSlice } from "../../runtime/context.ts";
import { sessionState } from "../../session/sessionState.ts";
import type { SharedAttachment } from "./collectSharedContent.ts";

export interface TileActions {
  onOpen(item: SharedAttachment): void;
  onDimensions(item: SharedAttachment, naturalWidth: number, naturalHeight: number): void;
}

/** Fetches its preview at once: the gallery draws only the tiles near the screen. */
export function SharedMediaTile({
  item,
  width,
  onOpen,
  onDimensions,
}: TileActions & { item: SharedAttachment; width?: number }) {
  const { kind, title, attachment, message } = item;
  const token = useSlice(sessionState, ({ session }) => session?.accessToken ?? "");
  const [seconds, setSeconds] = useState(0);
  const isStill = kind !== "video" || Boolean(attachment.thumbnail_url);
  const preview = attachment.thumbnail_url || videoPlaybackSource(attachment);
  const address = useMediaAddress(preview, token);
  // Most GIFs lie with their catalogue, not on our server.
  const src = message.gif && /^https?:/.test(preview) ? preview : address.src;
  const url = useHeicImageUrl({ ...address, src }, attachment.filename, attachment.mime_type);
  const failed = !src || address.failed;
  const duration = seconds > 0 ? minutesAndSeconds(Math.floor(seconds)) : "";

  return (
    <button
      type="button"
      className="sharedMediaTile"
      style={{ width }}
      data-kind={kind}
      aria-label={duration ? `${title}, ${duration}` : title}
      title={title}
      onClick={() => onOpen(item)}
    >
      {failed && (
        <span role="img" aria-label="Предпросмотр недоступен">
          <ImageGlyph />
        </span>
      )}
      {!failed && isStill && url && (
        <img
          src={url}
          alt=""
          decoding="async"
          draggable={false}
          referrerPolicy="no-referrer"
          onLoad={({ currentTarget: image }) => {
            image.dataset.loaded = "";
            onDimensions(item, image.naturalWidth, image.naturalHeight);
          }}
          onError={address.onError}
        />
      )}
      {!failed && !isStill && (
        <video
          src={src}
          preload="metadata"
          muted
          playsInline
          disablePictureInPicture
          onLoadedMetadata={({ currentTarget: video }) => {
            onDimensions(item, video.videoWidth, video.videoHeight);
            if (Number.isFinite(video.duration)) setSeconds(video.duration);
          }}
          onError={address.onError}
        />
      )}
      {kind === "video" && (
        <small>
          <PlayGlyph size="small" />
          {duration}
        </small>
      )}
    </button>
  );
}
