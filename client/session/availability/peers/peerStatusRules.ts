import type { PeerStatus } from "../../../records/status.ts";
import type { PresenceEvent, StatusEvent } from "../statusEvents.ts";

/** Ties the server's clock to the monotonic one: an answer's `server_time`, and when its request began. */
export interface ClockAnchor {
  anchorRequestStart: number;
  anchorServerTime: number;
}

/** Until when each part of a status may be shown, on the monotonic clock. */
export interface PeerStatusTiming extends ClockAnchor {
  visibility: number;
  presence?: number;
  statusExpiry?: number;
  activity?: number;
  refreshAt: number;
}

export interface Peer {
  readonly status: PeerStatus;
  readonly timing: PeerStatusTiming;
}

const REFRESH_RETRY_MS = 15_000;

/** Counted from the request's start, so a slow answer only shortens what is shown. An unreadable time is due at once. */
function toLocalDeadline(anchor: ClockAnchor, time: string | undefined): number {
  return anchor.anchorRequestStart + (Math.max(0, Date.parse(time ?? "") - anchor.anchorServerTime) || 0);
}

/** Who is away is neither online nor on a call, and "online" without a deadline is not believed. */
function normalizePresenceStatus(status: PeerStatus): PeerStatus {
  const isAway = status.kind === "away";
  const online = !isAway && Boolean(status.online && status.presence_valid_until);
  return {
    ...status,
    online,
    presence_valid_until: online ? status.presence_valid_until : undefined,
    call_activity: isAway ? undefined : status.call_activity,
  };
}

/** `jitter`, from 0 to 1, keeps the refreshes of many peers from falling on one moment. */
export function fetchedPeer(
  status: PeerStatus,
  anchor: ClockAnchor,
  activity: number | undefined,
  jitter: number,
): Peer {
  const start = anchor.anchorRequestStart;
  const visibility = toLocalDeadline(anchor, status.visibility_valid_until);
  const presence = optionalDeadline(anchor, status.presence_valid_until);
  const lifetime = Math.max(0, earliest(visibility, presence, activity) - start);
  return {
    status: normalizePresenceStatus(status),
    timing: {
      ...anchor,
      visibility,
      presence,
      activity,
      statusExpiry: optionalDeadline(anchor, status.expires_at),
      refreshAt: start + lifetime * (0.7 + 0.05 * jitter),
    },
  };
}

/** Undefined when nothing may be shown until the server has been asked. */
export function withStatusEvent({ status, timing }: Peer, event: StatusEvent, now: number): Peer | undefined {
  const statusExpiry = optionalDeadline(timing, event.expires_at);
  if (hasPassed(timing.visibility, now) || hasPassed(statusExpiry, now)) return undefined;
  const { kind, message, starts_at, expires_at, time_zone, status_revision } = event;
  const isAway = kind === "away";
  return {
    status: normalizePresenceStatus({
      ...status,
      kind,
      message,
      starts_at,
      expires_at,
      time_zone,
      status_revision,
      call_activity: undefined,
      online: status.online && !hasPassed(timing.presence, now),
      last_seen_at: isAway ? event.away_effective_at : status.last_seen_at,
    }),
    timing: { ...timing, statusExpiry, activity: undefined, presence: isAway ? undefined : timing.presence },
  };
}

/** The same peer for an event of an older status; undefined for one that does not follow from what is held. */
export function mergePresence(peer: Peer, event: PresenceEvent, now: number): Peer | undefined {
  const { status, timing } = peer;
  const { presence_generation, presence_revision, status_revision } = event;
  if (hasPassed(timing.visibility, now)) return undefined;
  if (!presence_generation || !presence_revision || typeof status_revision !== "number") return undefined;
  if (status_revision < (status.status_revision ?? 0)) return peer;

  const isAway = status.kind === "away";
  const presence = optionalDeadline(timing, event.presence_valid_until);
  const follows =
    status_revision === (status.status_revision ?? 0) &&
    presence_generation === status.presence_generation &&
    presence_revision > (status.presence_revision ?? 0);
  const isOver = (isAway && hasPassed(timing.statusExpiry, now)) || (event.online && hasPassed(presence ?? now, now));
  if (!follows || isOver) return undefined;
  return {
    status: normalizePresenceStatus({
      ...status,
      online: event.online,
      last_seen_at: isAway ? status.last_seen_at : event.last_seen_at,
      presence_valid_until: event.presence_valid_until,
      presence_revision,
    }),
    timing: { ...timing, presence: isAway ? undefined : presence },
  };
}

/** Uses up every deadline that has passed. `due`: the server should be asked again. */
export function expirePeer(peer: Peer, now: number): { peer: Peer | undefined; due: boolean } {
  if (hasPassed(peer.timing.visibility, now)) return { peer: undefined, due: false };
  const timing = { ...peer.timing };
  let { status } = peer;
  let due = false;
  if (hasPassed(timing.activity, now)) {
    timing.activity = undefined;
    status = { ...status, call_activity: undefined };
    due = true;
  }
  if (hasPassed(timing.presence, now)) {
    timing.presence = undefined;
    if (status.online) status = { ...status, online: false, presence_valid_until: undefined };
  }
  if (hasPassed(timing.statusExpiry, now)) {
    // What an away status has hidden is not known here; a vacation hides nothing.
    if (status.kind === "away") return { peer: undefined, due: true };
    timing.statusExpiry = undefined;
    if (status.kind === "vacation") {
      const { message: _message, starts_at: _start, expires_at: _end, time_zone: _zone, ...lasting } = status;
      status = { ...lasting, kind: "available" };
      due = true;
    }
  }
  if (hasPassed(timing.refreshAt, now)) {
    timing.refreshAt = Math.min(timing.visibility, now + REFRESH_RETRY_MS);
    due = true;
  }
  return { peer: { status, timing }, due };
}

export function nextDeadline({ visibility, presence, statusExpiry, activity, refreshAt }: PeerStatusTiming): number {
  return earliest(visibility, presence, statusExpiry, activity, refreshAt);
}

function optionalDeadline(anchor: ClockAnchor, time: string | undefined): number | undefined {
  return time ? toLocalDeadline(anchor, time) : undefined;
}

function hasPassed(deadline: number | undefined, now: number): boolean {
  return deadline !== undefined && deadline <= now;
}

function earliest(...deadlines: (number | undefined)[]): number {
  return Math.min(...deadlines.filter((deadline) => deadline !== undefined));
}
