/*
 * Keeps the agreements by which one meeting participant may control the computer of another, and
 * passes the public key of each to the other. A request starts as "pending", and the host makes it
 * "active" or "denied"; either end can revoke it, and time or a departure expires it. All of them
 * live in one map in memory. No timer watches them: expiry is worked out by current() whenever a
 * control is read, so routes reach a stored control through controlFor() or record() and do not
 * trust its state before that.
 */
import { randomUUID } from "node:crypto";
import type { RemoteControlSession } from "../../../../shared/remoteControl/session.ts";
import { displayName } from "../../accounts/users.ts";
import { Refusal } from "../../http/replies.ts";
import type { Caller, SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import { identityOf, joinedEndpoint, joinedEndpoints, roomOf } from "../calls/storedCall.ts";
import { isExternal } from "../conferences/conferenceRights.ts";
import { findSession } from "../conferences/storedConference.ts";

interface StoredControl extends RemoteControlSession {
  /**
   * In milliseconds, for comparing with the clock; record() replaces it with the ISO text
   * expires_at before anything is sent.
   */
  expiresAt: number;
}

/**
 * How long a request may stay "pending" before it expires unanswered.
 */
const CONSENT_WAIT_MS = 60_000;
/**
 * How long an accepted control lasts without a renewal. A renewal counts from the moment it
 * arrives and does not add to what is left: renewed after 10 seconds, the control ends at 40
 * seconds, not at 60.
 */
const LEASE_MS = 30_000;
/** A public key, and the ids of tracks and meetings. */
const TOKEN = /^[\w-]{1,256}$/;

/** Introduces who asks for control to who shares the screen. What they then say to each other never comes here. */
export function remoteControl(messenger: Messenger): void {
  // Outlasts no restart: neither would the call that it belongs to.
  const controls = new Map<string, StoredControl>();

  /** Both ends have to be in the meeting, in time. */
  function current(control: StoredControl): StoredControl {
    const meeting = findSession(messenger, control.context_id)?.session;
    // A meeting that cannot be found counts as one with nobody in it, so its live controls expire.
    const present = joinedEndpoints(meeting ?? { id: "", endpoints: new Map() }).map(identityOf);
    const isHeld = present.includes(control.host_identity) && present.includes(control.controller_identity);
    // Only a live control can expire; "denied" and "revoked" stay as they are. The end itself is
    // already too late: accepted at 0 ms, a control is active at 29,999 ms and expired at 30,000
    // ms.
    if (isLive(control) && (!isHeld || Date.now() >= control.expiresAt)) control.state = "expired";
    return control;
  }

  function record(control: StoredControl): RemoteControlSession {
    // current() runs before the fields are copied, so the copy carries the state as of now.
    const { expiresAt, ...session } = current(control);
    return { ...session, expires_at: new Date(expiresAt).toISOString() };
  }

  function controlFor(request: SignedRequest): StoredControl {
    const control = controls.get(request.param("id"));
    const own = identityOf(request);
    // An id that is unknown and one that belongs to two other people end in the same 404, so the
    // answer does not tell a stranger that the request exists.
    if (control && (control.host_identity === own || control.controller_identity === own)) return current(control);
    throw new Refusal(404, "remote_control_session_not_found", "Запрос на управление не найден.");
  }

  /** Only the computer that would be controlled decides. */
  function controlToDecide(request: SignedRequest, state: string): StoredControl {
    const control = controlFor(request);
    // controlFor() has already brought the state up to date, so an answer that comes after the
    // wait finds "expired" here and gets 409.
    if (control.host_identity === identityOf(request) && control.state === state) return control;
    throw new Refusal(409, "remote_control_state", "Запрос на управление уже неактуален.");
  }

  function change(control: StoredControl, fields: Partial<StoredControl>): RemoteControlSession {
    // Changes the stored object in place, so the map needs no second write, and then checks
    // presence and time once more for the reply.
    return record(Object.assign(control, fields));
  }

  // Lists what is asked of the caller as host, finished requests included; what the caller has
  // asked of others is left out.
  messenger.route("GET /v1/remote-control/sessions", (request) =>
    [...controls.values()].filter((control) => control.host_identity === identityOf(request)).map(record),
  );
  messenger.route("GET /v1/remote-control/sessions/:id", (request) => record(controlFor(request)));

  messenger.route("POST /v1/remote-control/sessions", (request) => {
    const { body } = request;
    const context_id = body.text("context_id");
    const host_identity = body.text("host_identity");
    const track_sid = body.text("track_sid");
    const controller_key = body.text("public_key");
    // Presence and rights are checked before the format of the fields, so a caller outside the
    // meeting gets 404 whatever else is wrong.
    const { room, platform } = meet(messenger, request, context_id, host_identity);
    if (!TOKEN.test(track_sid) || !TOKEN.test(controller_key))
      throw new Refusal(400, "invalid_remote_control_request", "Неверный запрос на управление.");

    // The refusals above come before any earlier request is touched, so a faulty new one leaves
    // the old one in force.
    const id = randomUUID();
    const controller_identity = identityOf(request);
    // A new request takes the place of an earlier one.
    for (const control of controls.values())
      if (isLive(control) && control.controller_identity === controller_identity) control.state = "revoked";
    const control: StoredControl = {
      id,
      context_type: "conference",
      context_id,
      room,
      controller_identity,
      host_identity,
      track_sid,
      controller_key,
      state: "pending",
      controller_name: displayName(request.user),
      host_platform: platform,
      expiresAt: Date.now() + CONSENT_WAIT_MS,
    };
    controls.set(id, control);
    return record(control);
  });

  messenger.route("POST /v1/remote-control/sessions/:id/accept", (request) => {
    const host_key = request.body.text("public_key");
    if (!TOKEN.test(host_key)) throw new Refusal(400, "invalid_remote_control_request", "Неверный ключ.");
    return change(controlToDecide(request, "pending"), {
      state: "active",
      host_key,
      expiresAt: Date.now() + LEASE_MS,
    });
  });
  messenger.route("POST /v1/remote-control/sessions/:id/deny", (request) =>
    change(controlToDecide(request, "pending"), { state: "denied" }),
  );
  // Renewing goes through controlToDecide(), so only the host can prolong control, and only while
  // it is active.
  messenger.route("POST /v1/remote-control/sessions/:id/renew", (request) =>
    change(controlToDecide(request, "active"), { expiresAt: Date.now() + LEASE_MS }),
  );
  messenger.route("POST /v1/remote-control/sessions/:id/revoke", (request) => {
    const control = controlFor(request);
    // Revoking what is already over changes nothing and returns it as it stands, so both ends may
    // revoke without an error for the second.
    return isLive(control) ? change(control, { state: "revoked" }) : record(control);
  });
}

function isLive({ state }: StoredControl): boolean {
  return state === "pending" || state === "active";
}

/** The two computers are in one running meeting, and who asks belongs to its space. */
function meet(messenger: Messenger, caller: Caller, meetingId: string, hostIdentity: string) {
  const meeting = findSession(messenger, meetingId);
  // The host is looked up among the endpoints that are joined right now, by the identity of one
  // device and not of the person.
  const host = meeting && joinedEndpoints(meeting.session).find((each) => identityOf(each) === hostIdentity);
  const isHere = meeting && joinedEndpoint(meeting.session, caller) !== undefined;
  // Nobody can ask for control of the very endpoint they ask from.
  if (!host || !isHere || identityOf(caller) === hostIdentity)
    throw new Refusal(404, "conference_session_not_found", "Участника нет на встрече.");
  // A meeting that belongs to no space is refused for everybody, since there are no members to
  // tell from guests.
  if (!meeting.conference.spaceId || isExternal(messenger, meeting.conference, caller.user))
    throw new Refusal(403, "remote_control_forbidden", "Управлять могут только участники пространства.");
  // The platform is an empty text when the host's device is not among those known for the user.
  return { room: roomOf(meeting.session), platform: host.user.devices.get(host.deviceId)?.platform ?? "" };
}
