import { isSameSession } from "../core/tokens/accessToken.ts";
import type { AppRuntime } from "../runtime/runtime.ts";
import { currentSession } from "./sessionState.ts";
import { realtimeLink } from "../frame/realtime/realtimeLink.ts";

/** Who a piece of asynchronous work was started for. */
export interface Login {
  readonly accessToken: string;
  /** Stays true when the token is renewed; false once the person has left. */
  isCurrent(): boolean;
}

export function currentLogin(app: AppRuntime): Login | null {
  const { account } = app;
  const accessToken = currentSession(app)?.accessToken;
  if (!accessToken) return null;
  return { accessToken, isCurrent: () => app.account === account && isSameSession(currentSession(app), accessToken) };
}

export function currentUserId(app: AppRuntime): string {
  return app.account?.userId ?? "";
}

export function isConnected(app: AppRuntime): boolean {
  return app.slice(realtimeLink).get().realtimeState === "connected";
}
