/*
 * Runs a search for typed text after a pause of 250 ms and keeps the latest answer together with
 * the text it belongs to. Loading is derived from that pair, so a new text or a cleared answer is
 * what starts the next request.
 */
import { useEffect, useState } from "react";
import { useApp } from "../runtime/context.ts";
import { currentLogin } from "./login.ts";

interface TypedSearch<Result> {
  /** Those of an earlier text while it is loading. */
  readonly results: readonly Result[];
  readonly failed: boolean;
  readonly loading: boolean;
  retry(): void;
}

const PAUSE_MS = 250;
const NOTHING: readonly never[] = [];

/** Asks `source` whenever the typing pauses. A new function asks again, so pass the same one each time. */
export function useTypedSearch<Result>(
  source: (token: string, text: string) => Promise<readonly Result[] | undefined>,
  text: string,
): TypedSearch<Result> {
  const app = useApp();
  const [answer, setAnswer] = useState<{ text: string; results: readonly Result[]; failed: boolean } | null>(null);
  // With an answer for "an" and "ann" typed, this is true while the old results stay on show.
  const loading = answer?.text !== text;

  useEffect(() => {
    if (!loading) return;
    // Clearing the timer cannot stop a request already sent, so its late answer is dropped by this
    // flag.
    let isWanted = true;
    const timer = setTimeout(async () => {
      const login = currentLogin(app);
      if (!login) return;
      const outcome = await source(login.accessToken, text).then(
        (results = NOTHING) => ({ results, failed: false }),
        () => ({ results: NOTHING, failed: true }),
      );
      if (isWanted && login.isCurrent()) setAnswer({ text, ...outcome });
    }, PAUSE_MS);
    return () => {
      isWanted = false;
      clearTimeout(timer);
    };
  }, [app, source, text, loading]);

  const { results, failed } = answer ?? { results: NOTHING, failed: false };
  return { results, failed, loading, retry: () => setAnswer(null) };
}
