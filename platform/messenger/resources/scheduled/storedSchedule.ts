import type { ScheduleFrequency } from "../../../../client/records/scheduledMessage.ts";

export interface Repetition {
  frequency: ScheduleFrequency;
  /** Repeats are counted from it, so that the 31st comes back after a shorter month. */
  firstSendAt: number;
  timeZone: string;
}

export interface StoredSchedule extends Repetition {
  id: string;
  creatorId: string;
  body: string;
  mentions: { userId: string; start: number; end: number; label: string }[];
  nextSendAt: number;
}
