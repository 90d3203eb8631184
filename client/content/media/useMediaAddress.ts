import { useEffect, useState } from "react";
import { mediaUrl } from "../../core/media/mediaUrl.ts";

export interface MediaAddress {
  readonly src: string | undefined;
  readonly failed: boolean;
  /** For the element that loads `src`. */
  onError(): void;
  retry(): void;
}

/**
 * The token is part of the address, and a new address would fetch a picture again and stop a recording in mid-word.
 * So the first token is kept until it fails. What has failed is tried again with the next token and the next network.
 */
export function useMediaAddress(url: string | undefined, token: string): MediaAddress {
  const fresh = { url, token, failed: false };
  const [held, setHeld] = useState(fresh);
  if (held.url !== url || (held.failed && held.token !== token)) setHeld(fresh);

  useEffect(() => {
    if (!held.failed) return;
    const retry = () => setHeld({ ...held, failed: false });
    addEventListener("online", retry);
    return () => removeEventListener("online", retry);
  }, [held]);

  return {
    src: mediaUrl(held.url, held.token),
    failed: held.failed,
    onError: () => setHeld({ ...held, failed: true }),
    retry: () => setHeld(fresh),
  };
}
