import type { InvitationResolution } from "../../../../client/records/call.ts";
import { sessionsOf } from "../../accounts/sessions.ts";
import type { Messenger } from "../../messenger.ts";
import { conferenceRecord } from "./conferenceRecord.ts";
import {
  chatOf,
  type ConferenceSession,
  runningSession,
  type SessionPerson,
  type StoredConference,
} from "./storedConference.ts";

type ConferenceEventType =
  | "conference.created"
  | "conference.updated"
  | "conference.ended"
  | "conference_recording_started"
  | "conference_recording_stopped"
  | "conference_recording_processing"
  | "conference_recording_failed"
  | "conference_recording_posted";

/** Tells every device of everybody whom it concerns how the conference stands for them now. */
export function announceConference(
  messenger: Messenger,
  conference: StoredConference,
  type: ConferenceEventType = "conference.updated",
): void {
  for (const userId of audienceOf(messenger, conference)) {
    const user = messenger.organisation.users.get(userId);
    if (!user || !messenger.realtime.hasListened(userId)) continue;
    for (const { id, deviceId } of sessionsOf(messenger, userId)) {
      const payload = conferenceRecord(messenger, conference, { user, deviceId });
      messenger.realtime.publishToSession(userId, id, { type, payload });
    }
  }
  messenger.changed();
}

export function announceAttendance(
  messenger: Messenger,
  conference: StoredConference,
  { id: session_id }: ConferenceSession,
): void {
  for (const userId of audienceOf(messenger, conference)) {
    messenger.realtime.publish(userId, { type: "conference.attendance_changed", payload: { session_id } });
  }
}

/** Rings on all of the invited person's devices, or stops ringing there. */
export function announceInvitation(
  messenger: Messenger,
  conference: StoredConference,
  session: ConferenceSession,
  { user, invitation }: SessionPerson,
): void {
  if (!invitation) return;
  const isSettled = invitation.state !== "ringing";
  const resolution: InvitationResolution | undefined = isSettled
    ? {
        conference_session_id: session.id,
        recipient_user_id: user.id,
        invitation_generation: invitation.generation,
        reason: invitation.state,
      }
    : undefined;
  for (const { id, deviceId } of sessionsOf(messenger, user.id)) {
    messenger.realtime.publishToSession(user.id, id, {
      type: isSettled ? "conference.invite.resolved" : "conference.invite",
      payload: {
        conference: conferenceRecord(messenger, conference, { user, deviceId }),
        session: {
          id: session.id,
          started_by: session.startedBy.id,
          current_user_invitation_state: invitation.state,
          current_user_invitation_generation: invitation.generation,
        },
        resolution,
      },
    });
  }
}

function audienceOf(messenger: Messenger, conference: StoredConference): Set<string> {
  return new Set([
    // That of a chat is its members' alone.
    ...(conference.reusable ? [] : [conference.creator.id]),
    ...conference.invitedIds,
    ...(chatOf(messenger, conference)?.members.keys() ?? []),
    ...(runningSession(conference)?.people.keys() ?? []),
  ]);
}
