/*
 * Registers the HTTP routes with which clients list, join, leave, end and record conferences.
 * Routes about one conference mostly go through `action`: it finds the conference, lets the
 * handler check rights and change the stored state, and then builds the reply from what the
 * handler left behind. A handler refuses by throwing, which skips both the remaining steps and
 * that reply. What changes is the running session with its people and endpoints, so handlers look
 * that session up anew for each request instead of keeping it.
 */
import type { Conference } from "../../../../client/records/conference.ts";
import { requireRight } from "../../chats/membership.ts";
import { Refusal } from "../../http/replies.ts";
import type { SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import { castPlayedParts } from "../calls/callNews.ts";
import { joinToken } from "../calls/callRecord.ts";
import { joinedEndpoint } from "../calls/storedCall.ts";
import { occurrenceHistory } from "../conferencePlanning/planRecord.ts";
import { admit, requireEntry } from "./admission.ts";
import {
  endConference,
  enterConference,
  leaveConference,
  settleInvitation,
  startConference,
} from "./conferenceCourse.ts";
import { announceConference } from "./conferenceNews.ts";
import { conferenceRecord } from "./conferenceRecord.ts";
import { canAdmit, canEndConference, canStartConference, conferenceFor, joinStateOf } from "./conferenceRights.ts";
import { retryTranscription, startRecording, stopRecording } from "./recording.ts";
import { sessionSummary } from "./sessionRecords.ts";
import {
  belongsTo,
  type ConferenceSession,
  runningSession,
  statusOf,
  storedConferences,
  type StoredConference,
} from "./storedConference.ts";

/**
 * Counts held sessions, not conferences: one reusable conference can fill several places.
 */
const HISTORY_LENGTH = 100;

export function conferences(messenger: Messenger): void {
  /** A route about one conference, which answers with what has become of it. */
  function action(
    pattern: string,
    act: (request: SignedRequest, conference: StoredConference) => void = () => {},
  ): void {
    // The record is built after `act`, so it already shows the handler's changes. What a handler
    // returns is dropped; `return leaveConference(...)` in a handler is just an early exit.
    messenger.route(pattern, (request): { conference: Conference } => {
      const conference = conferenceFor(messenger, request);
      act(request, conference);
      return { conference: conferenceRecord(messenger, conference, request) };
    });
  }

  messenger.route("GET /v1/conferences", (request) => {
    const all = [...storedConferences(messenger).values()];
    const own = all.filter((each) => belongsTo(messenger, each, request.user));
    // Whoever waits at a door finds it again after a reload.
    const waiting = all.filter((each) => joinStateOf(messenger, each, request.user) === "pending_approval");
    // History is told by session. A reusable conference with three ended sessions gives three
    // entries here and can still stand among the current ones. Conferences where the reader merely
    // waits at the door add nothing.
    const held = own.flatMap((conference) =>
      conference.sessions
        .filter(({ endedAt }) => endedAt !== undefined)
        .map((session) => sessionSummary(messenger, conference, session, request.user)),
    );
    // Sorting comes before the cut, so it is the entries with the latest `started_at` that stay
    // when there are more than 100.
    return {
      conferences: [...own.filter(isCurrent), ...waiting].map((conference) =>
        conferenceRecord(messenger, conference, request),
      ),
      history: held.sort((one, other) => (one.started_at < other.started_at ? 1 : -1)).slice(0, HISTORY_LENGTH),
      occurrence_history: occurrenceHistory(messenger, own),
    };
  });

  action("GET /v1/conferences/:id");

  action("POST /v1/conferences/:id/join", (request, conference) => {
    const { user, body } = request;
    const running = runningSession(conference);
    const expected = body.text("session_id");
    // A client may name the session it means to enter. If it names A while B is running, it gets a
    // 409 instead of landing among other people; without a name it enters whichever session runs.
    if (running && expected && expected !== running.id) {
      throw new Refusal(409, "conference_session_mismatch", "Эта встреча завершилась, но уже идёт новая.");
    }
    // Asked before the next check, so that a meeting which is over is reported as finished and
    // nobody is told to wait for an organiser.
    if (!running && !isCurrent(conference)) throw new Refusal(409, "conference_finished", "Встреча уже завершена.");
    // A named session that no longer runs is refused even to somebody who may start the
    // conference; otherwise a late request for the old session would open a new one.
    if (!running && (expected || !canStartConference(messenger, conference, user))) {
      throw new Refusal(409, "conference_not_started", "Встреча ещё не началась. Дождитесь организатора.");
    }
    // An organiser who comes in opens the meeting.
    const session = running ?? startConference(messenger, conference, user);
    // Needs a session, hence its place after the start. The join state is read afterwards, and
    // whoever is not approved by then gets no endpoint: the others hear the news and the handler
    // stops.
    requireEntry(messenger, conference, session, request);
    if (joinStateOf(messenger, conference, user) !== "approved") return announceConference(messenger, conference);
    enterConference(messenger, conference, session, request, {
      videoEnabled: body.flag("video_enabled"),
      microphoneMuted: body.flag("microphone_muted"),
    });
  });

  // Leaving twice, or after the end, changes nothing.
  action("POST /v1/conferences/:id/leave", (request, conference) => {
    const session = runningSession(conference);
    const person = session?.people.get(request.user.id);
    // Covers both no running session and a user unknown to it; the reply is then simply the
    // conference as it stands.
    if (!session || !person) return;
    const endpoint = joinedEndpoint(session, request);
    // This device is in the meeting, so its endpoint leaves. The lines below are for a device that
    // has not joined: there, leaving means declining the invitation or giving up the wait at the
    // door.
    if (endpoint) return leaveConference(messenger, conference, session, endpoint);
    settleInvitation(messenger, conference, session, person, "declined");
    // Only somebody still waiting is removed from `people`. Others stay, since the roster and the
    // reports read their invitation and times from there.
    if (person.admission !== "pending_approval") return;
    session.people.delete(request.user.id);
    announceConference(messenger, conference);
  });

  action("POST /v1/conferences/:id/end", ({ user, body }, conference) => {
    requireRight(canEndConference(messenger, conference, user));
    const expected = body.text("session_id");
    // Ending session A after B has begun leaves B running, and the reply is still a normal one.
    // Without `session_id` the conference is ended whichever session runs.
    if (!expected || expected === runningSession(conference)?.id) endConference(messenger, conference);
  });

  action("PUT /v1/conferences/:id/participant", (request, conference) => {
    const { body } = request;
    const { session, endpoint } = ownEndpoint(conference, request);
    if (body.has("microphone_muted")) endpoint.microphoneMuted = body.flag("microphone_muted");
    // A field missing from the body leaves its setting alone. `camera_muted` is the reverse of
    // `video_enabled` and counts only when that one is absent: `camera_muted: true` gives
    // `videoEnabled: false`.
    if (body.has("video_enabled")) endpoint.videoEnabled = body.flag("video_enabled");
    else if (body.has("camera_muted")) endpoint.videoEnabled = !body.flag("camera_muted");
    // Both calls come after the endpoint is changed, so they work from the new settings.
    castPlayedParts(messenger, session);
    announceConference(messenger, conference);
  });

  // Not an `action`, because it answers with a token and not with the conference. The token is for
  // an endpoint that has already joined from this device.
  messenger.route("POST /v1/conferences/:id/mini-subscription", (request) => {
    const { session, endpoint } = ownEndpoint(conferenceFor(messenger, request), request);
    return { join_token: joinToken(messenger, session, endpoint, true) };
  });

  action("PUT /v1/conferences/:id/join-requests/:user", ({ user, param, body }, conference) => {
    // `user` is the one who decides, `param("user")` the one who asked to come in.
    requireRight(canAdmit(messenger, conference, user));
    admit(messenger, conference, param("user"), body.flag("approve"));
  });

  action("POST /v1/conferences/:id/recordings/start", ({ user }, conference) => {
    requireRight(canEndConference(messenger, conference, user));
    startRecording(messenger, conference, requireRunning(conference));
  });

  action("POST /v1/conferences/:id/recordings/stop", ({ user }, conference) => {
    requireRight(canEndConference(messenger, conference, user));
    stopRecording(messenger, conference, requireRunning(conference));
  });

  action("POST /v1/conferences/:id/recordings/:recording/transcription/retry", ({ user, param }, conference) => {
    // No running session is required, unlike for starting and stopping: the recording may belong
    // to a session that has ended.
    requireRight(canEndConference(messenger, conference, user));
    retryTranscription(messenger, conference, param("recording"));
  });
}

function requireRunning(conference: StoredConference): ConferenceSession {
  const session = runningSession(conference);
  if (!session) throw new Refusal(409, "conference_not_started", "Конференция сейчас не идёт.");
  return session;
}

/**
 * Tells two refusals apart: 409 when nothing is running, 403 when a session runs but this device
 * has not joined it. Being in from another device is not enough for routes that change or use the
 * caller's own endpoint.
 */
function ownEndpoint(conference: StoredConference, request: SignedRequest) {
  const session = requireRunning(conference);
  const endpoint = joinedEndpoint(session, request);
  if (!endpoint) throw new Refusal(403, "not_in_conference", "Сначала войдите в конференцию на этом устройстве.");
  return { session, endpoint };
}

/** Those that are over are told by the history. */
function isCurrent(conference: StoredConference): boolean {
  // A reusable conference stays current between its sessions, so it remains listed and can be
  // started again until it is cancelled. One that is not reusable drops out as soon as it is
  // neither ongoing nor planned.
  const status = statusOf(conference);
  return status === "ongoing" || status === "planned" || (conference.reusable && status !== "cancelled");
}
