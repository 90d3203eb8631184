import { useEffect, useEffectEvent, useState } from "react";
import { decodeHeic, isHeicAttachment } from "../../core/media/heic.ts";
import { useApp } from "../../runtime/context.ts";
import { defineResource } from "../../runtime/runtime.ts";
import type { MediaAddress } from "./useMediaAddress.ts";

const KEPT_CONVERSIONS = 12;

/** A photo takes seconds to convert, and the viewer shows the one that its tile has just converted. */
const conversions = defineResource("heicConversions", "account", () => new Map<string, Promise<Blob>>());

/**
 * An address that an image element can show: empty while a HEIC picture is being converted, and after a failure. Any
 * other picture keeps its own. A failed conversion is a failure of the address, and is tried again when that is.
 */
export function useHeicImageUrl({ src, failed, onError }: MediaAddress, filename: string, mimeType: string): string {
  const address = failed ? undefined : src;
  const app = useApp();
  const heicAddress = isHeicAttachment({ filename, mimeType }) ? address : undefined;
  const [converted, setConverted] = useState("");
  const fail = useEffectEvent(onError);

  useEffect(() => {
    if (!heicAddress) return;
    let wanted = true;
    let url = "";
    convert(app.resource(conversions), heicAddress).then(
      (jpeg) => wanted && setConverted((url = URL.createObjectURL(jpeg))),
      (error: unknown) => {
        console.warn("Failed to render HEIC image", error);
        if (wanted) fail();
      },
    );
    return () => {
      wanted = false;
      URL.revokeObjectURL(url);
      setConverted("");
    };
  }, [app, heicAddress]);

  return heicAddress ? converted : (address ?? "");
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
