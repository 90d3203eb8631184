/** What an avatar needs to know of a person's availability. */
export interface Presence {
  kind?: string;
  online?: boolean;
  message?: string;
  call_activity?: { kind?: string } | null;
}

export type StatusBadgeKind =
  | "status-online"
  | "status-away"
  | "status-on-call"
  | "status-vacation"
  | "status-vacation-online"
  | "status-vacation-call";

/** Who has stepped away does not show a call. */
export function isOnCall(status?: Presence | null): boolean {
  // A missing status gives false, because the second comparison then fails.
  return status?.kind !== "away" && status?.call_activity?.kind === "on_call";
}

export function onCallLabel(status?: Presence | null): string {
  if (!isOnCall(status)) return "";
  return status?.kind === "vacation" ? "На звонке · В отпуске" : "На звонке";
}

/**
 * The order decides: away wins over a call, and a call over plain vacation. Being online counts
 * only when neither applies, and an available person who is offline gets no badge.
 */
export function availabilityBadgeKind(status?: Presence | null): StatusBadgeKind | null {
  if (!status) return null;
  if (status.kind === "away") return "status-away";
  if (isOnCall(status)) return status.kind === "vacation" ? "status-vacation-call" : "status-on-call";
  if (status.kind === "vacation") return status.online ? "status-vacation-online" : "status-vacation";
  return status.online ? "status-online" : null;
}

/**
 * The call's wording replaces the state's, and the trimmed message follows after a colon: a
 * vacation with a call and " в дороге " reads "На звонке · В отпуске: в дороге". Empty parts are
 * dropped, so a message without a state stands alone.
 */
export function availabilityLabel(status?: Presence | null): string {
  if (!status) return "";
  return [onCallLabel(status) || stateLabel(status), status.message?.trim()].filter(Boolean).join(": ");
}

function stateLabel({ kind, online }: Presence): string {
  if (kind === "away") return "Отошёл";
  if (kind === "vacation") return online ? "В отпуске, онлайн" : "В отпуске";
  return online ? "Онлайн" : "";
}
