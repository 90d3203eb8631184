import { useCallback, useEffect, useState } from "react";
import { mediaThumbnailBlob } from "../../core/media/mediaImage.ts";
import { ImageGlyph } from "../../look/icons/glyphs.ts";
import { Spinner } from "../../look/status/Spinner.tsx";

/** After an edit the former thumbnail stays until the new one is there, so that a strip does not blink. */
export function MediaFileThumbnail({ file }: { file: File }) {
  const [thumbnail, setThumbnail] = useState<Blob | "waiting" | "failed">("waiting");

  useEffect(() => {
    let wanted = true;
    void mediaThumbnailBlob(file)
      .catch(() => "failed" as const)
      .then((result) => wanted && setThumbnail(result));
    return () => void (wanted = false);
  }, [file]);

  if (thumbnail === "waiting") return <Spinner label="Подготовка превью" />;
  return thumbnail === "failed" ? <ImageGlyph label="Превью недоступно" /> : <BlobImage blob={thumbnail} />;
}

function BlobImage({ blob }: { blob: Blob }) {
  const show = useCallback(
    (image: HTMLImageElement) => {
      const url = URL.createObjectURL(blob);
      image.src = url;
      return () => URL.revokeObjectURL(url);
    },
    [blob],
  );
  return <img ref={show} alt="" draggable={false} />;
}
