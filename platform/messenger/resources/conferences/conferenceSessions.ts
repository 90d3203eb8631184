import { displayName, userById } from "../../accounts/users.ts";
import { requireRight } from "../../chats/membership.ts";
import { Refusal } from "../../http/replies.ts";
import { pageLimit, type SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import { addToChat, personIn, ringForConference, settleInvitation } from "./conferenceCourse.ts";
import { announceConference } from "./conferenceNews.ts";
import { attendanceRecord } from "./conferenceRecord.ts";
import { canAdmit, conferenceFor, joinStateOf } from "./conferenceRights.ts";
import { mayAddPeople, ringPauseEnd, rosterPage } from "./roster.ts";
import { sessionReport } from "./sessionRecords.ts";
import { belongsTo, findSession, isConnected } from "./storedConference.ts";

/** One meeting of a conference: who is there, who is called, and what its page tells afterwards. */
export function conferenceSessions(messenger: Messenger): void {
  function sessionFor({ user, param }: SignedRequest) {
    const found = findSession(messenger, param("id"));
    if (found && belongsTo(messenger, found.conference, user)) return found;
    throw new Refusal(404, "conference_session_not_found", "Встреча не найдена.");
  }

  function runningSessionFor(request: SignedRequest) {
    const found = sessionFor(request);
    if (found.session.endedAt === undefined) return found;
    throw new Refusal(409, "conference_not_started", "Встреча уже завершена.");
  }

  messenger.route("GET /v1/conference-sessions/:id", (request) => {
    const { conference, session } = sessionFor(request);
    return { session: sessionReport(messenger, conference, session, request.user) };
  });

  messenger.route("GET /v1/conferences/:id/attendance", (request) => {
    const conference = conferenceFor(messenger, request);
    const session = conference.sessions.find(({ id }) => id === request.query.get("session_id"));
    if (!session || joinStateOf(messenger, conference, request.user) !== "approved")
      throw new Refusal(404, "conference_session_not_found", "Встреча не найдена.");
    return { attendance: attendanceRecord(session) };
  });

  messenger.route("GET /v1/conference-sessions/:id/roster", (request) => {
    const { conference, session } = sessionFor(request);
    const { user, query } = request;
    const offset = Math.max(0, Math.trunc(Number(query.get("offset"))) || 0);
    const page = { offset, limit: pageLimit(query, 100), text: query.get("q") ?? "" };
    return rosterPage(messenger, conference, session, user, page);
  });

  messenger.route("POST /v1/conference-sessions/:id/invitations", (request) => {
    const { conference, session } = runningSessionFor(request);
    const { user, body } = request;
    const invited = userById(messenger.organisation, body.text("user_id"));
    if (invited.isVirtual || invited.suspended) {
      throw new Refusal(403, "user_unreachable", `${displayName(invited)} не может принять звонок.`);
    }
    const key = body.text("idempotency_key");
    const known = session.people.get(invited.id);
    if (key && known?.invitation?.key === key) return {};
    if (body.text("mode") === "add_and_ring") {
      requireRight(mayAddPeople(messenger, conference, user));
      addToChat(messenger, conference, invited);
    }
    requireRight(canAdmit(messenger, conference, user) && belongsTo(messenger, conference, invited));
    if (isConnected(session, invited) || known?.invitation?.state === "ringing") return {};
    const pauseEnd = known && ringPauseEnd(known);
    if (pauseEnd !== undefined) {
      const retry_after_seconds = Math.ceil((pauseEnd - Date.now()) / 1000);
      throw new Refusal(429, "ring_too_soon", "Повторный вызов будет доступен позже", { retry_after_seconds });
    }
    ringForConference(messenger, conference, session, invited, key);
    announceConference(messenger, conference);
    return {};
  });

  messenger.route("POST /v1/conference-sessions/:id/invitations/cancel", (request) => {
    const { conference, session } = runningSessionFor(request);
    const { user, body } = request;
    requireRight(canAdmit(messenger, conference, user));
    const person = session.people.get(body.text("user_id"));
    // A press that comes late must not stop a newer call.
    if (!person || person.invitation?.generation !== body.number("invitation_generation")) return {};
    settleInvitation(messenger, conference, session, person, "cancelled");
    announceConference(messenger, conference);
    return {};
  });

  messenger.route("POST /v1/conference-sessions/:id/dismiss", (request) => {
    const { conference, session } = sessionFor(request);
    const person = personIn(session, request.user);
    const generation = request.body.number("invitation_generation") || 1;
    if (person.invitation?.generation !== generation) return {};
    settleInvitation(messenger, conference, session, person, "declined");
    announceConference(messenger, conference);
    return {};
  });
}
