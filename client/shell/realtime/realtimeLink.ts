import { defineSlice } from "../../runtime/slice.ts";

export type RealtimeState = "idle" | "connecting" | "connected" | "fallback";
export type RealtimeBannerState = "initializing" | "connected" | "failed";
export type RefreshKey = "all" | "list" | `history:${string}`;

export const realtimeLink = defineSlice("realtimeLink", "account", () => ({
  realtimeState: "idle" as RealtimeState,
  /** What the user is told: "failed" stays until a socket has opened again. */
  realtimeStatus: "initializing" as RealtimeBannerState,
}));
