import { useEffect, useState } from "react";
import { isImageFile } from "../../core/media/attachedFiles.ts";
import { PHOTO_FONT } from "../../core/media/editDrawing.ts";
import { type DecodedImage, decodeMediaImage } from "../../core/media/mediaImage.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";

interface Decoding {
  picture: DecodedImage | null;
  error: string;
}

const NOTHING: Decoding = { picture: null, error: "" };

/** Neither a picture nor an error while the decoding runs, and for a file that is no picture. */
export function useDecodedImage(source: File): Decoding {
  const [done, setDone] = useState<(Decoding & { source: File }) | null>(null);

  useEffect(() => {
    if (!isImageFile(source)) return;
    let wanted = true;
    // A canvas draws with the fonts that are there, and is not drawn again when another one has come.
    const { weight, family } = PHOTO_FONT;
    const font = document.fonts.load(`${weight} 1em "${family}"`).catch(() => []);
    const decoding = Promise.all([decodeMediaImage(source), font]).then(
      ([picture]): Decoding => ({ picture, error: "" }),
      (failure: unknown) => ({ picture: null, error: describeFailure(failure, "Не удалось открыть фото") }),
    );
    void decoding.then((result) => wanted && setDone({ ...result, source }));
    return () => {
      wanted = false;
      setDone(null);
      void decoding.then(({ picture }) => picture?.dispose());
    };
  }, [source]);

  return done?.source === source ? done : NOTHING;
}
