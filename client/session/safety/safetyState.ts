import type { UserBlock } from "../../records/moderation.ts";
import { defineResource } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";

export interface ReportTarget {
  readonly targetType: "message" | "user";
  readonly targetId: string;
  readonly targetIsAI: boolean;
}

export const safetyState = defineSlice("safety", "account", () => ({
  /** The report dialog is open while there is one. */
  reportTarget: null as ReportTarget | null,
  reportSubmitting: false,
  /** Newest first. Null before the first answer. */
  blockedUsers: null as readonly UserBlock[] | null,
  blockedUsersError: "",
}));

/** Rises with each load and each change, so that a slow load never brings back an older list. */
export const blockListVersion = defineResource("blockListVersion", "device", () => ({ now: 0 }));
