import { CONTENT_NAMES } from "../../core/messageText/messagePreviewRules.ts";
import { ImageGlyph } from "../../look/icons/glyphs.ts";
import type { MessageGif } from "../../records/message.ts";
import { LoopingVideo } from "./LoopingVideo.tsx";
import { TileNote } from "./MessageMediaTile.tsx";
import { useMediaAddress } from "./useMediaAddress.ts";
import "./media.css";

export function GifMedia({ gif, accessToken }: { gif: MessageGif; accessToken: string }) {
  const isVideo = gif.mime_type?.startsWith("video/");
  const url = (!isVideo && gif.preview_url) || gif.url;
  const address = useMediaAddress(url, accessToken);
  // Most GIFs lie with their catalogue, not on our server.
  const src = /^https?:/.test(url) ? url : address.src;
  const title = gif.title || CONTENT_NAMES.gif;
  if (address.failed || !src) return <TileNote icon={<ImageGlyph />} text="Не удалось открыть" />;
  return isVideo ? (
    <LoopingVideo src={src} aria-label={title} onError={address.onError} />
  ) : (
    <img src={src} alt={title} loading="lazy" referrerPolicy="no-referrer" onError={address.onError} />
  );
}
