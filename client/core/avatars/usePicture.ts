import { useEffect, useState } from "react";
import { onServerReturn } from "../requests/serverReturn.ts";

/** For an `img`. Without a `src` there is nothing to show: the picture has failed, until its server is back. */
export function usePicture(src: string | null | undefined): { src: string | undefined; onError(): void } {
  const [failedSrc, setFailedSrc] = useState<string | null>(null);
  if (failedSrc !== null && failedSrc !== src) setFailedSrc(null);
  useEffect(() => (failedSrc === null ? undefined : onServerReturn(() => setFailedSrc(null))), [failedSrc]);

  return { src: src && src !== failedSrc ? src : undefined, onError: () => setFailedSrc(src ?? null) };
}
