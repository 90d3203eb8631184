import { isSameSession } from "../core/tokens/accessToken.ts";
import { type AppRuntime, defineResource } from "../runtime/runtime.ts";
import { currentSession } from "./sessionState.ts";
import { realtimeLink } from "../frame/realtime/realtimeLink.ts";

/** Who a piece of asynchronous work was started for. */
export interface Login {
  readonly accessToken: string;
  /** Stays true when the token is renewed; false as soon as the person leaves. */
  isCurrent(): boolean;
}

export function currentLogin(app: AppRuntime): Login | null {
  const { account } = app;
  const accessToken = currentSession(app)?.accessToken;
  if (!accessToken) return null;
  const end = loginSignal(app);
  const isCurrent = () => !end.aborted && app.account === account && isSameSession(currentSession(app), accessToken);
  return { accessToken, isCurrent };
}

const loginEnd = defineResource("loginEnd", "device", () => ({ next: new AbortController() }));

/** Aborts as soon as somebody signs out or is refused. The account's own signal waits for the server, or a recovery. */
export function loginSignal(app: AppRuntime): AbortSignal {
  return app.resource(loginEnd).next.signal;
}

export function endLogin(app: AppRuntime): void {
  const end = app.resource(loginEnd);
  const { next } = end;
  end.next = new AbortController();
  next.abort();
}

export function currentUserId(app: AppRuntime): string {
  return app.account?.userId ?? "";
}

/** The socket is open, so news comes by itself. */
export function isConnected(app: AppRuntime): boolean {
  return app.slice(realtimeLink).get().realtimeState === "connected";
}
