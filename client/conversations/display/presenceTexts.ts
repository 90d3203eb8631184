import { onCallLabel } from "../../core/avatars/presenceRules.ts";
import { formatClockTime, isSameLocalDay } from "../../core/dates/shortDateRules.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import type { PeerStatus } from "../../records/status.ts";

const RECENTLY = "был(а) недавно";

export function dmPresenceText(chat: ConversationSummary, status: PeerStatus | undefined, now = new Date()): string {
  if (chat.type !== "dm") return "";
  if (!status) return "личный чат";
  const lastSeen = status.last_seen_at ? lastSeenText(status.last_seen_at, now) : "";
  if (status.kind === "away") return lastSeen ? `отошёл · ${lastSeen}` : "отошёл";
  const onCall = onCallLabel(status);
  if (onCall) return onCall;
  if (status.kind === "vacation") {
    if (status.online) return "в отпуске · онлайн";
    return lastSeen ? `в отпуске · ${lastSeen}` : "в отпуске";
  }
  return status.online ? "онлайн" : lastSeen || RECENTLY;
}

export function lastSeenText(time: string, now = new Date()): string {
  const seen = new Date(time);
  if (Number.isNaN(seen.getTime())) return RECENTLY;
  const clock = formatClockTime(seen);
  const yesterday = new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1);
  if (isSameLocalDay(seen, now)) return `был(а) в сети в ${clock}`;
  if (isSameLocalDay(seen, yesterday)) return `был(а) вчера в ${clock}`;
  return `был(а) в сети ${seen.toLocaleDateString("ru-RU")} в ${clock}`;
}
