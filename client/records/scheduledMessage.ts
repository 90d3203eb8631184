import type { Mention } from "./message.ts";

export type ScheduleFrequency = "once" | "hourly" | "daily" | "weekly" | "monthly";

export interface ScheduledMessage {
  id: string;
  creator?: { display_name?: string; first_name?: string };
  body: string;
  mentions?: Mention[];
  frequency: ScheduleFrequency;
  next_send_at: string;
}
