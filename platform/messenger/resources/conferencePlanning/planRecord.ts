import type {
  ConferenceInvitation,
  ConferenceOccurrence,
  ConferencePlanning,
} from "../../../../client/records/conferencePlan.ts";
import { personRecord } from "../../accounts/users.ts";
import type { Messenger } from "../../messenger.ts";
import type { User } from "../../organisation.ts";
import { timeText } from "../../timeText.ts";
import { canManageConference } from "../conferences/conferenceRights.ts";
import { chatOf, type StoredConference } from "../conferences/storedConference.ts";
import { type StoredInvitation, type StoredMeeting, type StoredPlan, storedPlans } from "./storedPlan.ts";

const MINUTE = 60_000;

/** The plan as this user has it. Nothing for a conference that was started without one. */
export function planningRecord(
  messenger: Messenger,
  conference: StoredConference,
  user: User,
): ConferencePlanning | undefined {
  const plan = storedPlans(messenger).get(conference.id);
  if (!plan) return undefined;
  const { revision, timeZone, startedAtOnce, autoStart, next, current, inChat } = plan;
  return {
    revision,
    schedule_version: startedAtOnce ? undefined : 1,
    start_immediately: startedAtOnce,
    time_zone: timeZone,
    recurrence: recurrenceOf(plan),
    auto_start: autoStart,
    in_chat: inChat,
    invited: conference.invitedIds.has(user.id) || (inChat && chatOf(messenger, conference)?.members.has(user.id)),
    can_manage_series: canManageConference(messenger, conference, user),
    next_occurrence: next && { ...occurrenceRecord(conference, plan, next), status: "scheduled" },
    current_occurrence: current && {
      ...occurrenceRecord(conference, plan, current),
      status: "ongoing",
      session_id: current.sessionId,
    },
  };
}

/** The meetings of these conferences that are over, missed or cancelled. */
export function occurrenceHistory(
  messenger: Messenger,
  conferences: readonly StoredConference[],
): ConferenceOccurrence[] {
  return conferences.flatMap((conference) => {
    const plan = storedPlans(messenger).get(conference.id);
    if (!plan) return [];
    return plan.past.map((meeting): ConferenceOccurrence => {
      const { title, minutes, status, endedAt, sessionId } = meeting;
      return {
        ...occurrenceRecord({ ...conference, title, plannedMinutes: minutes }, plan, meeting),
        status,
        reason: status === "not_started" ? "start_timeout" : undefined,
        ended_at: timeText(endedAt),
        session_id: sessionId,
      };
    });
  });
}

export function invitationRecord({ organisation }: Messenger, invitation: StoredInvitation): ConferenceInvitation {
  const { id, userId, email, status, delivery } = invitation;
  const user = organisation.users.get(userId ?? "");
  const { display_name, avatar_url } = user ? personRecord(user) : {};
  return { id, user_id: userId, email, display_name, avatar_url, status, delivery_status: delivery };
}

function occurrenceRecord(conference: StoredConference, plan: StoredPlan, { id, startsAt }: StoredMeeting) {
  return {
    id,
    conference_id: conference.id,
    series_id: conference.id,
    title: conference.title,
    description: conference.description,
    time_zone: plan.timeZone,
    planned_start_at: timeText(startsAt),
    planned_end_at: timeText(startsAt + conference.plannedMinutes * MINUTE),
    recurrence: recurrenceOf(plan),
    auto_start: plan.autoStart,
    revision: plan.revision,
  };
}

function recurrenceOf({ next }: StoredPlan) {
  return next?.series.recurrence ?? { frequency: "none" as const };
}
