import { useLayoutEffect, useRef } from "react";
import { isImageFile } from "../../core/media/attachedFiles.ts";
import { fileEditKey } from "../../core/media/fileEditMeta.ts";
import { classNames } from "../../look/classNames.ts";
import { DocumentGlyph, PlusGlyph } from "../../look/icons/glyphs.ts";
import { attachmentName } from "./attachmentName.ts";
import { MediaFileThumbnail } from "./MediaFileThumbnail.tsx";
import type { Album } from "./useAlbum.ts";
import "./AlbumStrip.css";

interface AlbumStripProps {
  files: readonly File[];
  album: Album;
  locked: boolean;
  onAdd(): void;
}

/** The attachments in the order in which they will be sent; dragging changes it. */
export function AlbumStrip({ files, album, locked, onAdd }: AlbumStripProps) {
  const strip = useRef<HTMLDivElement>(null);
  const dragged = useRef<File>(null);
  const { attachment } = album;

  useLayoutEffect(() => {
    strip.current?.children[files.indexOf(attachment)]?.scrollIntoView({ block: "nearest", inline: "nearest" });
  }, [attachment, files]);

  return (
    <>
      <div ref={strip} className="albumStrip" role="group" aria-label="Порядок вложений" tabIndex={0}>
        {files.map((file, index) => (
          <button
            key={fileEditKey(file)}
            type="button"
            className={classNames("albumFrame", !isImageFile(file) && "albumFrame-file")}
            aria-label={`${index + 1}. ${attachmentName(file)}`}
            title={attachmentName(file)}
            aria-pressed={file === attachment}
            disabled={locked}
            draggable={!locked}
            onClick={() => album.show(file)}
            onDragStart={(event) => {
              dragged.current = file;
              event.dataTransfer.effectAllowed = "move";
            }}
            onDragEnd={() => (dragged.current = null)}
            onDragOver={(event) => dragged.current && event.preventDefault()}
            onDrop={() => dragged.current && album.move(dragged.current, index)}
          >
            {isImageFile(file) ? (
              <MediaFileThumbnail file={file} />
            ) : (
              <>
                <DocumentGlyph />
                <small>{file.name}</small>
              </>
            )}
            <b>{index + 1}</b>
          </button>
        ))}
      </div>
      <button
        type="button"
        className="albumFrame albumFrame-add"
        aria-label="Добавить фото"
        title="Добавить фото"
        disabled={locked}
        onClick={onAdd}
      >
        <PlusGlyph />
      </button>
    </>
  );
}
