import { useEffect, useRef, useState } from "react";
import { serverNow } from "../../../../shared/serverClock.ts";
import { useSecondsUntil } from "../../signIn/useSecondsUntil.ts";
import type { SsoClient } from "../client/ssoClient.ts";
import { SsoError, ssoErrorMessage } from "../client/ssoError.ts";

interface Lookup {
  busy?: boolean;
  error?: string;
  /** Absent until a lookup has succeeded. */
  suggested?: string[];
}

/** Asks the server which organisation a work address belongs to, and puts that one first. */
export function useSsoProviderLookup(client: SsoClient) {
  const [email, setEmail] = useState("");
  const [{ busy = false, error, suggested }, setLookup] = useState<Lookup>({});
  const [retryAt, setRetryAt] = useState<number | null>(null);
  const retrySeconds = useSecondsUntil(retryAt);
  const running = useRef<AbortController>(null);

  useEffect(() => () => running.current?.abort(), []);

  function changeEmail(text: string) {
    running.current?.abort();
    setEmail(text);
    setLookup({});
  }

  async function lookup() {
    if (busy || retrySeconds > 0) return;
    const { signal } = (running.current = new AbortController());
    setLookup({ busy: true });
    try {
      const ids = await client.resolveProviders(email, signal);
      if (!signal.aborted) setLookup({ suggested: ids });
    } catch (failure) {
      if (signal.aborted) return;
      setLookup({ error: ssoErrorMessage(failure) });
      if (failure instanceof SsoError && failure.retryAfter > 0) setRetryAt(serverNow() + failure.retryAfter);
    }
  }

  const rank = (id: string) => (suggested?.includes(id) ? 0 : 1);
  const providers = client.providers.toSorted((a, b) => rank(a.id) - rank(b.id));
  return { email, changeEmail, lookup, providers, suggested, busy, error, retrySeconds };
}
