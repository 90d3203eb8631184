import type { Messenger } from "../../messenger.ts";
import { isGone } from "../calls/callWatch.ts";
import { joinedEndpoint, joinedEndpoints } from "../calls/storedCall.ts";
import { endConference, leaveConference, settleInvitation } from "./conferenceCourse.ts";
import { announceConference } from "./conferenceNews.ts";
import {
  belongsTo,
  type ConferenceSession,
  runningSession,
  runningSessions,
  storedConferences,
  type StoredConference,
} from "./storedConference.ts";

const ROUND_MS = 500;
const MINUTE_MS = 60_000;
/** Nobody is awaited for longer, however long the meeting was to last. */
const PATIENCE_MINUTES = 60;

/**
 * Ends what nobody ends: invitations that ring on, the part of devices that are gone, and meetings without people.
 * Whoever is taken out of the chat leaves its meeting.
 */
export function conferenceWatch(messenger: Messenger): void {
  const { happenings, closing } = messenger;
  let nextRound: NodeJS.Timeout | undefined;

  function inspect(conference: StoredConference, session: ConferenceSession): void {
    for (const endpoint of joinedEndpoints(session)) {
      if (isGone(messenger, endpoint) || !belongsTo(messenger, conference, endpoint.user))
        leaveConference(messenger, conference, session, endpoint);
    }
    const now = Date.now();
    const unanswered = [...session.people.values()].filter(
      ({ invitation }) => invitation?.state === "ringing" && invitation.deadline < now,
    );
    for (const person of unanswered) settleInvitation(messenger, conference, session, person, "unanswered");
    if (unanswered.length > 0) announceConference(messenger, conference);
    const wasEntered = session.people.values().some(({ firstJoinedAt }) => firstJoinedAt !== undefined);
    const patience = Math.min(conference.plannedMinutes, PATIENCE_MINUTES) * MINUTE_MS;
    if (!wasEntered && now - session.startedAt > patience) endConference(messenger, conference);
  }

  function forEachRunning(visit: (conference: StoredConference, session: ConferenceSession) => void): void {
    for (const conference of storedConferences(messenger).values()) {
      const session = runningSession(conference);
      if (session) visit(conference, session);
    }
  }

  function makeRound(): void {
    clearTimeout(nextRound);
    if (closing.aborted) return;
    forEachRunning(inspect);
    if (runningSessions(messenger).length > 0) nextRound = setTimeout(makeRound, ROUND_MS).unref();
  }

  // The rooms of the last run are gone.
  forEachRunning((conference) => endConference(messenger, conference));
  happenings.on("conferenceStarted", makeRound).on("sessionEnded", makeRound);
  happenings.on("deviceEnters", (device) =>
    forEachRunning((conference, session) => {
      const endpoint = joinedEndpoint(session, device);
      if (endpoint) leaveConference(messenger, conference, session, endpoint);
    }),
  );
}
