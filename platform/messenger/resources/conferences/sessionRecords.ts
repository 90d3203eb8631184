/*
 * Turns a stored session into the records clients read: a short summary for lists, and a report
 * that adds who came, who was called and who was invited by email. The report contains the
 * summary, so both give the same counts and times. Nothing is stored; each call reads the session,
 * its chat and its plan as they are now.
 */
import type {
  ConferenceSessionReport,
  ConferenceSessionSummary,
} from "../../../../client/records/conferenceSession.ts";
import { personRecord } from "../../accounts/users.ts";
import type { Messenger } from "../../messenger.ts";
import type { User } from "../../organisation.ts";
import { timeText } from "../../timeText.ts";
import { planningRecord } from "../conferencePlanning/planRecord.ts";
import { storedPlans } from "../conferencePlanning/storedPlan.ts";
import { canManageConference } from "./conferenceRights.ts";
import {
  chatOf,
  type ConferenceSession,
  invitedPeople,
  type SessionPerson,
  type StoredConference,
} from "./storedConference.ts";

/**
 * `started_at` is narrowed to a plain string because the conference list sorts its history by it.
 */
export function sessionSummary(
  messenger: Messenger,
  conference: StoredConference,
  session: ConferenceSession,
  viewer: User,
): ConferenceSessionSummary & { started_at: string } {
  const people = invitedPeople(session);
  // Leaves out those who never joined. Five people of whom four came give a `participant_count` of
  // 4 and an `invited_count` of 5. With nobody, `Math.min` would yield `Infinity`, hence the
  // length check below.
  const entries = people.flatMap(({ firstJoinedAt }) => firstJoinedAt ?? []);
  const chat = chatOf(messenger, conference);
  const plan = storedPlans(messenger).get(conference.id);
  // The current meeting of a plan is kept apart from the past ones, and the session may belong to
  // either. Without a plan or a match, `occurrence_id` is undefined.
  const meetings = [...(plan?.past ?? []), ...(plan?.current ? [plan.current] : [])];
  return {
    id: session.id,
    conference_id: conference.id,
    occurrence_id: meetings.find(({ sessionId }) => sessionId === session.id)?.id,
    title: session.title,
    conversation_title: chat?.title,
    chat_conversation_id: chat?.id,
    status: session.endedAt === undefined ? "ongoing" : "finished",
    started_at: timeText(session.startedAt),
    first_joined_at: entries.length > 0 ? timeText(Math.min(...entries)) : undefined,
    ended_at: timeText(session.endedAt),
    participant_count: entries.length,
    invited_count: people.length,
    started_by: session.startedBy.id,
    starter: personRecord(session.startedBy),
    planning: planningRecord(messenger, conference, viewer),
  };
}

export function sessionReport(
  messenger: Messenger,
  conference: StoredConference,
  session: ConferenceSession,
  viewer: User,
): ConferenceSessionReport {
  const mayReadAddresses = canManageConference(messenger, conference, viewer);
  // A viewer who may not manage the conference gets an empty address list, not a refusal; so does
  // a conference without a plan.
  const { invitations = [] } = (mayReadAddresses && storedPlans(messenger).get(conference.id)) || {};
  return {
    session: sessionSummary(messenger, conference, session, viewer),
    participants: invitedPeople(session).map((person) => {
      const { user_id, display_name, avatar_url } = personRecord(person.user);
      return {
        user_id,
        display_name,
        avatar_url,
        state: attendanceState(person),
        first_joined_at: timeText(person.firstJoinedAt),
        last_left_at: timeText(person.leftAt),
      };
    }),
    room_participants: session.rooms?.filter(({ joined_at }) => joined_at) ?? [],
    email_invitations: invitations.flatMap(({ email, status }) => (email && status === "active" ? email : [])),
  };
}

/**
 * Having joined outweighs the invitation: somebody who declined and came later counts as joined.
 * Whoever neither came nor declined is `ringing`, also after the call went unanswered.
 */
function attendanceState({ firstJoinedAt, invitation }: SessionPerson): string {
  if (firstJoinedAt !== undefined) return "joined";
  return invitation?.state === "declined" ? "dismissed" : "ringing";
}
