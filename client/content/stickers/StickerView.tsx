import type { CSSProperties } from "react";
import { CONTENT_NAMES } from "../../core/messageText/messagePreviewRules.ts";
import { classNames } from "../../look/classNames.ts";
import type { Sticker } from "../../records/message.ts";
import { LoopingVideo } from "../media/LoopingVideo.tsx";
import { useMediaAddress } from "../media/useMediaAddress.ts";
import { BUILTIN_ART_STICKERS, type ArtSticker } from "./artStickers.ts";
import "./StickerView.css";

interface StickerProps {
  sticker: Sticker;
  accessToken: string;
}

/** A square as wide as its surroundings. */
export function StickerView({ sticker, accessToken }: StickerProps) {
  const art = BUILTIN_ART_STICKERS.get(sticker.id);
  return (
    <span className="sticker" role="img" aria-label={sticker.title || CONTENT_NAMES.sticker}>
      {art ? <StickerArt art={art} /> : <StickerMedium sticker={sticker} accessToken={accessToken} />}
    </span>
  );
}

function StickerArt({ art: { color, label, animated } }: { art: ArtSticker }) {
  const style = { "--sticker-color": color } as CSSProperties;
  return (
    <span className={classNames("stickerArt", animated && "stickerArtAnimated")} style={style}>
      <i />
      <i />
      <b>{label}</b>
    </span>
  );
}

function StickerMedium({ sticker, accessToken }: StickerProps) {
  const { asset_url = "", preview_url, format, kind, emoji } = sticker;
  const asset = useMediaAddress(asset_url, accessToken);
  const preview = useMediaAddress(preview_url || asset_url, accessToken);
  if (format === "webm" || /\.webm$|format=webm/.test(asset_url)) {
    const poster = preview.src === asset.src ? undefined : preview.src;
    if (!asset.failed) return <LoopingVideo src={asset.src} poster={poster} onError={asset.onError} />;
  }
  const isLargeEmoji = kind === "emoji_sticker" && emoji;
  // Its emoji also stands in for a picture that does not load.
  if (isLargeEmoji || preview.failed || !preview.src) return <span className="stickerEmoji">{emoji || "🖼️"}</span>;
  return <img src={preview.src} alt="" loading="lazy" draggable={false} onError={preview.onError} />;
}
