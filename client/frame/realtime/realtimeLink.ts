import type { AppRuntime } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";

/** The socket's own state. "fallback": it is lost or refused, and opens again after a pause. */
export type RealtimeState = "idle" | "connecting" | "connected" | "fallback";
export type RealtimeBannerState = "initializing" | "connected" | "failed";
export type RefreshKey = "all" | "list" | `history:${string}`;

export const realtimeLink = defineSlice("realtimeLink", "account", () => ({
  realtimeState: "idle" as RealtimeState,
  /** What the user is told: "failed" stays until a socket has opened again. */
  realtimeStatus: "initializing" as RealtimeBannerState,
}));

export function publishRealtimeState(app: AppRuntime, realtimeState: RealtimeState): void {
  app.slice(realtimeLink).set(({ realtimeStatus }) => {
    if (realtimeState === "connected") return { realtimeState, realtimeStatus: "connected" };
    const failed = realtimeState === "fallback" || (realtimeState === "connecting" && realtimeStatus === "failed");
    return { realtimeState, realtimeStatus: failed ? "failed" : "initializing" };
  });
}

/** Answered by the shell, which owns the socket. */
export interface RealtimeHandlers {
  /** Asks every feature to catch up; requests that come within four seconds are served together. */
  scheduleRefresh(key?: RefreshKey): void;
  /** For a loader that has just read what the key asks for. */
  dropRefresh(key: RefreshKey): void;
  reconnectRealtimeNow(): void;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    realtime: RealtimeHandlers;
  }
}
