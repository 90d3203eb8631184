import type { CallEndpoint } from "../../../records/call.ts";
import type { Conference } from "../../../records/conference.ts";

const INVITATION = [
  "current_user_invitation_state",
  "current_user_invitation_generation",
  "current_user_invitation_revision",
  "current_user_invitation_deadline",
] as const;

const SESSION = [
  "status",
  "started_at",
  "finished_at",
  "active_session_id",
  "active_session_started_by",
  "active_room_name",
  "room_participants",
  "participants",
  "endpoints",
  "pending_join_requests",
  "recording",
  "recording_status",
  "join_token",
  "current_user_join_state",
  ...INVITATION,
] as const;

/** Keeps this device in the meeting when a snapshot of the same session is silent about it, or lags behind. */
export function mergeConferenceRecord(stored: Conference | undefined, snapshot: Conference): Conference {
  const next = mergeConferenceSnapshot(stored, snapshot);
  if (!stored) return next;
  const ownDevices =
    stored.active_session_id === next.active_session_id ? (stored.endpoints ?? []).filter(isThisDevice) : [];
  const isMember = next.status === "ongoing" && next.join_token !== "" && isAdmitted(next);

  let cameBack = false;
  const endpoints = next.endpoints?.map((endpoint) => {
    const own = ownDevices.find((device) => isSameDevice(device, endpoint));
    if (!own) return endpoint;
    if (!isMember || next.management_only || !hasRejoined(own, endpoint))
      return { ...endpoint, is_current_device: true };
    cameBack = true;
    return own;
  });
  const stays =
    isMember &&
    ownDevices.some(isJoined) &&
    (cameBack || !next.endpoints?.some(isThisDevice)) &&
    !endpoints?.some((endpoint) => isThisDevice(endpoint) && !isJoined(endpoint));
  const unmentioned = stays
    ? ownDevices.filter((own) => isJoined(own) && !endpoints?.some((endpoint) => isSameDevice(own, endpoint)))
    : [];
  return {
    ...stored,
    ...next,
    join_token: next.join_token || (stays ? stored.join_token : "") || "",
    current_user_join_state: next.current_user_join_state ?? (stays ? stored.current_user_join_state : undefined),
    chat_unread_count: next.chat_unread_count || stored.chat_unread_count,
    management_only: next.management_only,
    chat_conversation: next.management_only ? undefined : next.chat_conversation,
    endpoints: unmentioned.length > 0 ? [...(endpoints ?? []), ...unmentioned] : endpoints,
  };
}

/** News may come late: what it says of an earlier session, or of an earlier invitation, is not taken. */
function mergeConferenceSnapshot(stored: Conference | undefined, snapshot: Conference): Conference {
  const next = withOwnRooms(snapshot);
  if (!stored) return next;
  const isSameSession = (stored.active_session_id ?? "") === (next.active_session_id ?? "");
  if (lastActivity(stored) > lastActivity(next) && !(isSameSession && stored.status === next.status)) {
    return { ...next, ...pick(withOwnRooms(stored), SESSION) };
  }
  return isSameSession && isNewerInvitation(stored, next) ? { ...next, ...pick(stored, INVITATION) } : next;
}

function withOwnRooms(conference: Conference): Conference {
  const { room_participants: rooms, active_session_id: sessionId } = conference;
  return rooms
    ? { ...conference, room_participants: rooms.filter((room) => room.session_id === sessionId) }
    : conference;
}

function isNewerInvitation(one: Conference, other: Conference): boolean {
  const generations = (one.current_user_invitation_generation ?? 1) - (other.current_user_invitation_generation ?? 1);
  const revisions = (one.current_user_invitation_revision ?? 0) - (other.current_user_invitation_revision ?? 0);
  // The server may not have heard of the answer yet.
  const isAnswered = isSettled(one) && !isSettled(other);
  return (generations || revisions || Number(isAnswered)) > 0;
}

function isSettled({ current_user_invitation_state: state = "" }: Conference): boolean {
  return state !== "" && state !== "ringing";
}

function lastActivity({ started_at, finished_at }: Conference): number {
  return Math.max(Date.parse(started_at ?? "") || 0, Date.parse(finished_at ?? "") || 0);
}

function isAdmitted({ current_user_join_state: state }: Conference): boolean {
  return state === undefined || state === "approved";
}

/** The device came in again after it had left, and the snapshot knows only of the leaving. */
function hasRejoined(own: CallEndpoint, snapshot: CallEndpoint): boolean {
  return isJoined(own) && !isJoined(snapshot) && Date.parse(own.joined_at ?? "") > Date.parse(snapshot.left_at ?? "");
}

function isJoined({ state }: CallEndpoint): boolean {
  return state === "joined";
}

function isThisDevice({ is_current_device }: CallEndpoint): boolean {
  return is_current_device === true;
}

function isSameDevice(one: CallEndpoint, other: CallEndpoint): boolean {
  return one.user_id === other.user_id && one.device_id === other.device_id;
}

/** Absent fields too: they replace what the other record says. */
function pick<Name extends keyof Conference>(conference: Conference, names: readonly Name[]): Pick<Conference, Name> {
  return Object.fromEntries(names.map((name) => [name, conference[name]])) as Pick<Conference, Name>;
}
