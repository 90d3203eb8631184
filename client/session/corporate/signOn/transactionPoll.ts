import { serverNow } from "../../../../shared/serverClock.ts";
import { subscribeDesktopEvents } from "../../../core/desktop/bridge.ts";
import type { SsoClient } from "../client/ssoClient.ts";
import { SsoError } from "../client/ssoError.ts";
import { isSsoDeepLink, type SsoTransaction } from "../client/ssoTransactions.ts";

const POLL_MS = 2000;

/**
 * Waits until the user has signed in at the provider and is looking at this page again; gives the completion reference.
 * `onTrouble` hears of failures that are worth waiting out, and the empty text once they are over.
 */
export async function pollTransaction(
  client: SsoClient,
  { id, verifier, expires_at }: SsoTransaction,
  signal: AbortSignal,
  onTrouble: (text: string) => void,
): Promise<string> {
  let notBefore = 0;
  for (;;) {
    signal.throwIfAborted();
    if (serverNow() >= Date.parse(expires_at)) throw new SsoError("Время для входа истекло. Начните заново.");
    try {
      if (isVisible() && performance.now() >= notBefore) {
        const reply = await client.status(id, verifier, signal);
        signal.throwIfAborted();
        if (reply.status === "completed" && isVisible()) return reply.completion_reference;
        if (reply.status !== "completed" && reply.status !== "pending") {
          throw new SsoError("Вход отменён или завершён. Начните заново.");
        }
        onTrouble("");
      }
    } catch (error) {
      if (signal.aborted || !(error instanceof SsoError) || error.retryAfter <= 0) throw error;
      notBefore = performance.now() + error.retryAfter;
      onTrouble(error.message);
    }
    await pause(Math.max(POLL_MS, notBefore - performance.now()), id, signal);
  }
}

function isVisible(): boolean {
  return document.visibilityState !== "hidden";
}

/** Ends early at any sign that the user is back. */
function pause(milliseconds: number, transactionId: string, signal: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    const listening = new AbortController();
    const timer = setTimeout(wake, milliseconds);
    const stopLinks = subscribeDesktopEvents((event) => {
      if (event.channel === "deep-link" && isSsoDeepLink(event.payload.url, transactionId)) wake();
    });
    document.addEventListener("visibilitychange", wake, { signal: listening.signal });
    window.addEventListener("focus", wake, { signal: listening.signal });
    signal.addEventListener("abort", wake, { signal: listening.signal });

    function wake() {
      clearTimeout(timer);
      stopLinks();
      listening.abort();
      resolve();
    }
  });
}
