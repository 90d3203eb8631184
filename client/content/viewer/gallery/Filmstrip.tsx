import { useEffect, useRef } from "react";
import { isHeicAttachment } from "../../../core/media/heic.ts";
import { DocumentGlyph, PlayGlyph } from "../../../look/icons/glyphs.ts";
import type { Attachment } from "../../../records/message.ts";
import { decodeFileName } from "../../contentTexts.ts";
import { useMediaAddress } from "../../media/useMediaAddress.ts";
import type { ViewerProps } from "../ViewerFrame.tsx";

/** A chat may have thousands of pictures: the strip holds the shown one's stretch and the two beside it. */
const STRETCH = 50;

export function Filmstrip({ viewer: { items, index: shown }, assetToken, onShow }: ViewerProps) {
  const strip = useRef<HTMLUListElement>(null);
  const first = Math.max(Math.floor(shown / STRETCH) - 1, 0) * STRETCH;
  useEffect(() => {
    strip.current
      ?.querySelector('[aria-current="true"]')
      ?.scrollIntoView({ behavior: "smooth", block: "nearest", inline: "center" });
  }, [shown]);

  return (
    <ul ref={strip} className="viewerFilmstrip" aria-label="Вложения сообщения">
      {[...items.entries()].slice(first, first + 3 * STRETCH).map(([index, { attachment }]) => (
        <li key={attachment.id}>
          <button
            type="button"
            aria-label={`Открыть ${index + 1} из ${items.length}: ${decodeFileName(attachment.filename)}`}
            aria-current={index === shown}
            onClick={() => onShow(index)}
          >
            <SmallPicture attachment={attachment} token={assetToken} />
            {attachment.kind === "video" && (
              <span className="mediaPlayMark">
                <PlayGlyph />
              </span>
            )}
          </button>
        </li>
      ))}
    </ul>
  );
}

/** An address that an image element can show as it is, the smallest there is. */
export function smallPictureUrl({ kind, url, thumbnail_url, filename, mime_type }: Attachment): string | undefined {
  return thumbnail_url || (kind === "image" && !isHeicAttachment({ filename, mimeType: mime_type }) ? url : undefined);
}

function SmallPicture({ attachment, token }: { attachment: Attachment; token: string }) {
  const { src, failed, onError } = useMediaAddress(smallPictureUrl(attachment), token);
  if (src && !failed) return <img src={src} alt="" loading="lazy" draggable={false} onError={onError} />;
  return attachment.kind === "video" ? null : <DocumentGlyph />;
}
