import { useEffect, useState } from "react";
import { decodeHeic, isHeicAttachment } from "../../core/media/heic.ts";
import { useApp } from "../../runtime/context.ts";
import { defineResource } from "../../runtime/runtime.ts";

export interface HeicImage {
  /** Empty while a HEIC picture is being converted, and after a failure. */
  readonly url: string;
  readonly error: string;
}

const FAILED: HeicImage = { url: "", error: "Не удалось открыть HEIC-изображение." };
const KEPT_CONVERSIONS = 12;

/** A photo takes seconds to convert, and the viewer shows the one that its tile has just converted. */
const conversions = defineResource("heicConversions", "account", () => new Map<string, Promise<Blob>>());

/** An address that an image element can show. Any picture but a HEIC one keeps its own. */
export function useHeicImageUrl(address: string | undefined, filename: string, mimeType: string): HeicImage {
  const app = useApp();
  const heicAddress = isHeicAttachment({ filename, mimeType }) ? address : undefined;
  const [converted, setConverted] = useState<HeicImage>();

  useEffect(() => {
    if (!heicAddress) return;
    let wanted = true;
    let url = "";
    convert(app.resource(conversions), heicAddress).then(
      (jpeg) => wanted && setConverted({ url: (url = URL.createObjectURL(jpeg)), error: "" }),
      (error: unknown) => {
        console.warn("Failed to render HEIC image", error);
        if (wanted) setConverted(FAILED);
      },
    );
    return () => {
      wanted = false;
      URL.revokeObjectURL(url);
      setConverted(undefined);
    };
  }, [app, heicAddress]);

  return heicAddress ? (converted ?? { url: "", error: "" }) : { url: address ?? "", error: "" };
}

function convert(kept: Map<string, Promise<Blob>>, address: string): Promise<Blob> {
  const known = kept.get(address);
  if (known) return known;
  const conversion = fetch(address).then(async (response) => {
    if (!response.ok) throw new Error(`HTTP ${response.status}`);
    return decodeHeic(await response.blob());
  });
  conversion.catch(() => kept.delete(address));
  kept.set(address, conversion);
  for (const oldest of [...kept.keys()].slice(0, -KEPT_CONVERSIONS)) kept.delete(oldest);
  return conversion;
}
