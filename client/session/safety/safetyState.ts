import type { UserBlock } from "../../records/moderation.ts";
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
  /** Newest first. */
  blockedUsers: [] as readonly UserBlock[],
}));
