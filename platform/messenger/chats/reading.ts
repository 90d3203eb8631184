import type { Messenger } from "../messenger.ts";
import { announceRead } from "./announcements.ts";
import type { Seat } from "./membership.ts";

/** Moves a read position forward, never back: acknowledgements may arrive in any order. */
export function markRead(messenger: Messenger, seat: Seat, upTo: number, clearMark = false): void {
  const { member } = seat;
  if (upTo <= member.readAt && !(clearMark && member.markedUnread)) return;
  member.readAt = Math.max(member.readAt, upTo);
  if (clearMark) member.markedUnread = undefined;
  announceRead(messenger, seat);
}
