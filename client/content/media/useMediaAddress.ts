import { useEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { isDesktop } from "../../core/desktop/bridge.ts";
import { mediaUrl } from "../../core/media/mediaUrl.ts";
import { onServerReturn } from "../../core/requests/serverReturn.ts";
import { acceptedToken } from "./acceptedToken.ts";

export interface MediaAddress {
  readonly src: string | undefined;
  readonly failed: boolean;
  /** For the element that loads `src`. */
  onError(): void;
  retry(): void;
}

/**
 * The token is part of the address, and a new address would fetch a picture again and stop a recording in mid-word.
 * So the first token is kept until it fails. What has failed is tried again with the next token and after an outage.
 */
export function useMediaAddress(url: string | undefined, token: string): MediaAddress {
  const fresh = { url, token, failed: false };
  const [held, setHeld] = useState(fresh);
  const repeated = useRef("");
  if (held.url !== url || (held.failed && held.token !== token)) setHeld(fresh);

  useEffect(() => (held.failed ? onServerReturn(() => setHeld({ ...held, failed: false })) : undefined), [held]);

  const src = mediaUrl(held.url, held.token);

  async function onError() {
    if (mediaUrl(url, token) !== src) return setHeld(fresh);
    // Also with a newer token: on the desktop it is not in the address, and no element loads the same one twice.
    // Drawn at once: undone within the same render, the failure would start no new try.
    flushSync(() => setHeld({ ...fresh, failed: true }));
    await acceptedToken(token);
    // The host lends the token, and may not have heard of this one when the try began: it is repeated once.
    const repeats = isDesktop() && repeated.current !== `${url} ${token}`;
    repeated.current = `${url} ${token}`;
    setHeld((now) =>
      now.failed && now.url === url && (repeats || now.token !== token) ? { ...now, failed: false } : now,
    );
  }

  return { src, failed: held.failed, onError: () => void onError(), retry: () => setHeld(fresh) };
}
