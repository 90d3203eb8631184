import { defineSlice } from "../../runtime/slice.ts";

export type RealtimeState = "idle" | "connecting" | "connected" | "fallback";
export type RealtimeBannerState = "initializing" | "connected" | "failed";
export type RefreshKey = "all" | "list" | `history:${string}`;

export const realtimeLink = defineSlice("realtimeLink", "account", () => ({
  realtimeState: "idle" as RealtimeState,
  /** What the user is told: "failed" stays until a socket has opened again. */
  realtimeStatus: "initializing" as RealtimeBannerState,
}));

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
