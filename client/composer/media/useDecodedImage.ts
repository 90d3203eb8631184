import { useEffect, useState } from "react";
import { isImageFile } from "../../core/media/attachedFiles.ts";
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
    const decoding = decodeMediaImage(source).then(
      (picture): Decoding => ({ picture, error: "" }),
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
