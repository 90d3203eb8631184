import { defineSlice } from "../../runtime/slice.ts";

export type CallsTab = "upcoming" | "history";

/** Stays while the sidebar shows another section. */
export const callsList = defineSlice("callsList", "account", () => ({ tab: "upcoming" as CallsTab }));
