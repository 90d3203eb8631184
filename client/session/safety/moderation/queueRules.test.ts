import { expect, test } from "vitest";
import type { ModerationReport, ReportReason } from "../../../records/moderation.ts";
import { actionsFor, moderationReportUrgency, passesPageFilters, shortenOpaqueId } from "./queueRules.ts";

const REPORT: ModerationReport = { id: "r", status: "open", reason: "hate", created_at: "2027-02-01T00:00:00Z" };
const hoursLater = (hours: number) => Date.parse(REPORT.created_at) + hours * 3_600_000;

test.each<[ReportReason, number, string]>([
  ["child_safety", 0.5, "normal"],
  ["child_safety", 1, "critical"],
  ["child_safety", 30, "critical"],
  ["hate", 23.9, "normal"],
  ["hate", 24, "overdue"],
])("%s after %d hours is %s", (reason, hours, urgency) => {
  expect(moderationReportUrgency({ ...REPORT, reason }, hoursLater(hours))).toBe(urgency);
});

test.each([
  ["overdue", "2027-02-01", true],
  ["overdue", "2027-02-02", false],
  ["normal", "", false],
] as const)("the filters %s from %s", (urgency, startDate, passes) => {
  expect(passesPageFilters(REPORT, { urgency, startDate }, hoursLater(25))).toBe(passes);
});

test.each<[Partial<ModerationReport>, string]>([
  [{ target_user_id: "u" }, "claim dismiss resolve suspend_user restore_user"],
  [
    { status: "in_review", target_user_id: "u", target_message_id: "m", target_is_ai: true },
    "dismiss resolve remove_message",
  ],
])("the actions for %j", (fields, expected) => {
  expect(actionsFor({ ...REPORT, ...fields }).join(" ")).toBe(expected);
});

test("ids are shortened from nine characters on", () => {
  expect(["", "12345678", "123456789"].map(shortenOpaqueId)).toEqual(["не указан", "12345678", "1234…6789"]);
});
