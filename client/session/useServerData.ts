import { useCallback, useEffect, useRef, useState } from "react";
import { describeFailure } from "../core/requests/networkErrors.ts";
import { useOnReconnect } from "../frame/realtime/useOnReconnect.ts";
import { useApp } from "../runtime/context.ts";
import { currentLogin } from "./login.ts";

export interface ServerData<Data> {
  /** Null until it has been read. */
  readonly data: Data | null;
  /** The first reading has ended, in whatever way. */
  readonly isSettled: boolean;
  /** Why the latest reading failed. What was shown before stays. */
  readonly error: string;
  /** Never rejects. */
  reload(): Promise<void>;
  retry(): void;
  /** For the answer to a change, which makes a reading that is under way outdated. */
  change(change: (held: Data) => Data): void;
}

/**
 * Read whenever the view comes on screen, and again with every other `read` (which is memoised) or `revision`, or once
 * the connection is back after a failure. The signal ends a reading that nobody waits for any more.
 */
export function useServerData<Data>(
  read: (token: string, signal: AbortSignal) => Promise<Data>,
  failureText: string,
  revision = 0,
): ServerData<Data> {
  const app = useApp();
  const [state, setState] = useState({ data: null as Data | null, isSettled: false, error: "" });
  const reading = useRef<AbortController>(null);
  const outdate = useCallback(() => reading.current?.abort(), []);

  const reload = useCallback(async () => {
    const login = currentLogin(app);
    if (!login) return;
    outdate();
    reading.current = new AbortController();
    const { signal } = reading.current;
    const settle = (change: { data?: Data; error: string }) => {
      if (!signal.aborted && login.isCurrent()) setState((held) => ({ ...held, isSettled: true, ...change }));
    };
    await read(login.accessToken, signal).then(
      (data) => settle({ data, error: "" }),
      (failure: unknown) => settle({ error: describeFailure(failure, failureText) }),
    );
  }, [app, outdate, read, failureText]);

  useEffect(() => {
    void reload();
    return outdate;
  }, [reload, outdate, revision]);

  useOnReconnect(() => void (state.error && reload()));

  return {
    ...state,
    reload,
    retry() {
      setState((held) => ({ ...held, error: "" }));
      void reload();
    },
    change(change) {
      // With nothing to change yet, the reading under way may miss what has just been done.
      if (!state.data) return void reload();
      outdate();
      setState((held) => ({ ...held, data: held.data && change(held.data) }));
    },
  };
}
