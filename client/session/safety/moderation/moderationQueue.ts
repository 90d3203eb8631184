import type { ModerationReport } from "../../../records/moderation.ts";
import { defineSlice } from "../../../runtime/slice.ts";
import type { QueueFilters } from "./queueRules.ts";

export const moderationQueue = defineSlice("moderationQueue", "account", () => ({
  /** Null until the server has said. */
  isOperator: null as boolean | null,
  /** Null until they have been loaded once; a failed load keeps the last ones. */
  reports: null as readonly ModerationReport[] | null,
  filters: { status: "open", reason: "", targetIsAI: "", urgency: "", startDate: "" } as QueueFilters,
  runningReportIds: [] as readonly string[],
  error: "",
  /** What has happened, where the list alone does not tell. */
  notice: "",
}));
