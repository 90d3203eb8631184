import { decodeFileName } from "../../../content/contentTexts.ts";
import { GifMedia } from "../../../content/media/GifMedia.tsx";
import { useMediaAddress } from "../../../content/media/useMediaAddress.ts";
import { CONTENT_NAMES } from "../../../core/messageText/messagePreviewRules.ts";
import { DocumentGlyph, ImageGlyph, PlayGlyph } from "../../../look/icons/glyphs.ts";
import type { Attachment, Message } from "../../../records/message.ts";

const ICONS = { image: ImageGlyph, video: PlayGlyph, file: DocumentGlyph };

/** The line of a reply's header when the quoted message holds a GIF or files, with a small picture of the first. */
export function ReplyPreviewMedia({ replyTarget, accessToken }: { replyTarget: Message; accessToken: string }) {
  const { gif, attachments: [first] = [] } = replyTarget;
  const name = gif ? gif.title : first && decodeFileName(first.filename);
  const hint = CONTENT_NAMES[gif || !first ? "gif" : first.kind];
  return (
    <>
      <span>{name ? `${hint} · ${name}` : hint}</span>
      <i className="quoteThumbnail" aria-hidden>
        {gif ? (
          <GifMedia gif={gif} accessToken={accessToken} />
        ) : (
          first && <Thumbnail first={first} accessToken={accessToken} />
        )}
      </i>
    </>
  );
}

function Thumbnail({ first, accessToken }: { first: Attachment; accessToken: string }) {
  const url = first.kind === "image" ? first.thumbnail_url || first.url : undefined;
  const { src, failed, onError } = useMediaAddress(url, accessToken);
  const Icon = ICONS[first.kind];
  return src && !failed ? <img src={src} alt="" loading="lazy" onError={onError} /> : <Icon size="small" />;
}
