import { canManage, type Seat } from "../../chats/membership.ts";
import type { StoredSchedule } from "./storedSchedule.ts";

/** Nobody sees another's unsent words, but those who run a channel share its queue. */
export function visibleSchedules(seat: Seat): StoredSchedule[] {
  const { conversation, member } = seat;
  const seesAll = conversation.type === "channel" && canManage(seat);
  return conversation.schedules?.filter(({ creatorId }) => seesAll || creatorId === member.user.id) ?? [];
}
