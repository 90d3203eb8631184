import { isDeepStrictEqual } from "node:util";
import { areAcquainted, displayName, personRecord } from "../../accounts/users.ts";
import { canManage, findSeat, requireRight } from "../../chats/membership.ts";
import { Refusal } from "../../http/replies.ts";
import type { SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import type { User } from "../../organisation.ts";
import { searchForm } from "../../searchForm.ts";
import {
  addConference,
  addToChat,
  cancelConference,
  enterConference,
  startConference,
} from "../conferences/conferenceCourse.ts";
import { announceConference } from "../conferences/conferenceNews.ts";
import { conferenceRecord } from "../conferences/conferenceRecord.ts";
import { canManageConference, conferenceFor } from "../conferences/conferenceRights.ts";
import { applySettings } from "../conferences/conferenceSettings.ts";
import { chatOf, runningSession, storedConferences, type StoredConference } from "../conferences/storedConference.ts";
import { dismissMember } from "../groups/groupRules.ts";
import { askedDetails, askedInvitees, askedSeries, askedTimeZone, MAX_INVITEES } from "./askedPlan.ts";
import { calendarFile } from "./calendarFile.ts";
import { setInvitees, startMail } from "./invitations.ts";
import { keepTime } from "./keepTime.ts";
import { invitationRecord } from "./planRecord.ts";
import { samplePlans } from "./samplePlans.ts";
import { closeMeeting, followMeetings, nextMeeting, skipNext, type StoredPlan, storedPlans } from "./storedPlan.ts";

const FOUND_PEOPLE = 20;

export function conferencePlanning(messenger: Messenger): void {
  const { organisation, realtime } = messenger;
  const plans = storedPlans(messenger, () => samplePlans(messenger));
  const sendMail = startMail(messenger);
  const watchClock = keepTime(messenger);

  /** Tells people about the plan in words; `announceConference` brings their devices the record. */
  function tell(userIds: Iterable<string>, change: "invited" | "updated" | "cancelled", conference: StoredConference) {
    const payload = {
      conference_id: conference.id,
      title: conference.title,
      revision: plans.get(conference.id)?.revision,
    };
    for (const userId of userIds) realtime.publish(userId, { type: `conference.planned.${change}`, payload });
  }

  function peopleOf(conference: StoredConference, except: User): Set<string> {
    const people = new Set([
      conference.creator.id,
      ...conference.invitedIds,
      ...(chatOf(messenger, conference)?.members.keys() ?? []),
    ]);
    people.delete(except.id);
    return people;
  }

  function managedConference(request: SignedRequest): StoredConference {
    const held = storedConferences(messenger).get(request.param("id"));
    if (held && canManageConference(messenger, held, request.user)) return held;
    conferenceFor(messenger, request);
    throw new Refusal(403, "forbidden", "Недостаточно прав для этого действия.");
  }

  function answer(conference: StoredConference, request: SignedRequest) {
    return { conference: conferenceRecord(messenger, conference, request) };
  }

  messenger.route("GET /v1/conference-planning/capabilities", () => ({
    enabled: true,
    immediate_enabled: true,
    schedule_version: 1,
    recurrence_enabled: true,
    auto_start_enabled: true,
    email_enabled: true,
    max_invitees: MAX_INVITEES,
  }));

  // Strangers are found only by their whole phone number.
  messenger.route("POST /v1/conference-planning/search", ({ user, body }) => {
    const query = body.text("query").trim();
    const words = searchForm(query).match(/\S+/g) ?? [];
    const phone = `+${query.replace(/\D/g, "").replace(/^8(?=\d{10}$)/, "7")}`;
    const isNamed = (other: User) => words.every((word) => searchForm(displayName(other)).includes(word));
    const found = organisation.users.values().filter((other) => {
      if (other === user || other.isVirtual || other.suspended || words.length === 0) return false;
      return other.phone === phone || (isNamed(other) && areAcquainted(organisation, user, other));
    });
    return { users: found.take(FOUND_PEOPLE).map(personRecord).toArray() };
  });

  messenger.route("POST /v1/conferences", (request) => {
    const { user, body } = request;
    const planning = body.record("planning");
    const key = planning.text("idempotency_key");
    const made = key && plans.entries().find(([id, plan]) => plan.key === key && isCreator(messenger, id, user));
    const known = made ? storedConferences(messenger).get(made[0]) : undefined;
    if (known) return answer(known, request);

    const chat = askedChat(messenger, request);
    const spaceId = chat?.spaceId ?? body.text("space_id");
    requireRight(organisation.spaces.get(spaceId)?.roles.has(user.id) ?? false);
    const details = { ...askedDetails(body), creator: user, spaceId, chatId: chat?.id };
    const isPlanned = body.has("planning");
    const startsAtOnce = isPlanned ? planning.flag("start_immediately") : !body.text("planned_start_at");
    const timeZone = isPlanned ? askedTimeZone(planning) : "UTC";
    const next = startsAtOnce ? undefined : nextMeeting(askedSeries(body, timeZone));
    const invitees = askedInvitees(organisation, planning, user);

    const conference = addConference(messenger, { ...details, plannedStartAt: next?.startsAt });
    applySettings(conference, body);
    if (isPlanned) {
      const plan: StoredPlan = {
        revision: 1,
        timeZone,
        startedAtOnce: startsAtOnce,
        autoStart: planning.flag("auto_start"),
        inChat: chat !== undefined,
        next,
        past: [],
        invitations: [],
        key,
      };
      plans.set(conference.id, plan);
      setInvitees(conference, plan, invitees);
      sendMail(plan);
    }
    if (startsAtOnce) {
      const session = startConference(messenger, conference, user);
      enterConference(messenger, conference, session, request, { videoEnabled: false, microphoneMuted: true });
    } else {
      announceConference(messenger, conference, "conference.created");
      tell(peopleOf(conference, user), "invited", conference);
      watchClock();
    }
    return answer(conference, request);
  });

  messenger.route("PATCH /v1/conferences/:id/plan", (request) => {
    const { user, body } = request;
    const conference = managedConference(request);
    const plan = plans.get(conference.id);
    const planning = body.record("planning");
    const change = JSON.stringify([user.id, body.fields]);
    if (plan?.latestChange === change) return answer(conference, request);
    if (plan) requireRevision(plan, planning.number("revision"));

    const details = askedDetails(body);
    const startsAtOnce = !body.text("planned_start_at");
    const timeZone = plan ? askedTimeZone(planning) : "UTC";
    const series = startsAtOnce ? undefined : askedSeries(body, timeZone);
    const invitees = plan && askedInvitees(organisation, planning, conference.creator);
    const announced = whatIsAnnounced(conference, plan);

    Object.assign(conference, details);
    applySettings(conference, body);
    const next = series && nextMeeting(series);
    conference.plannedStartAt = next?.startsAt ?? conference.plannedStartAt;
    if (plan && invitees) {
      const before = conference.invitedIds;
      // Whoever looks at a meeting that stays in its place keeps it under the same id.
      if (next && plan.next?.startsAt === next.startsAt) next.id = plan.next.id;
      if (next) Object.assign(plan, { next, timeZone, startedAtOnce: false, autoStart: planning.flag("auto_start") });
      Object.assign(plan, { revision: plan.revision + 1, latestChange: change });
      setInvitees(conference, plan, invitees);
      followInvitees(messenger, conference, plan, before);
      sendMail(plan);
      const newcomers = conference.invitedIds.difference(before);
      // Whoever is in the meeting's chat may still come.
      const dropped = before.difference(conference.invitedIds).difference(peopleOf(conference, user));
      tell(dropped, "cancelled", conference);
      tell(newcomers, "invited", conference);
      // One guest more or less is no news to the others.
      if (!isDeepStrictEqual(whatIsAnnounced(conference, plan), announced))
        tell(peopleOf(conference, user).difference(newcomers), "updated", conference);
    }
    followMeetings(messenger, conference);
    announceConference(messenger, conference);
    watchClock();
    return answer(conference, request);
  });

  messenger.route("POST /v1/conferences/:id/cancel", (request) => {
    const conference = managedConference(request);
    const plan = plans.get(conference.id);
    const planning = request.body.record("planning");
    const occurrenceId = planning.text("occurrence_id");
    const isOver = conference.cancelledAt !== undefined || plan?.past.some(({ id }) => id === occurrenceId);
    if (isOver) return answer(conference, request);
    if (plan) {
      requireRevision(plan, planning.number("revision"));
      if (occurrenceId && occurrenceId !== plan.next?.id) throw planConflict();
      // What is held now is ended, not cancelled.
      if (!plan.next && runningSession(conference)) throw planConflict();
      plan.revision += 1;
      if (plan.next) closeMeeting(conference, plan, plan.next, "cancelled", Date.now());
      if (planning.text("cancel_scope") === "occurrence") skipNext(plan);
      else plan.next = undefined;
      followMeetings(messenger, conference);
    }
    const goesOn = Boolean(plan?.next || plan?.current);
    if (goesOn) announceConference(messenger, conference);
    else cancelConference(messenger, conference);
    tell(peopleOf(conference, request.user), goesOn ? "updated" : "cancelled", conference);
    return answer(conference, request);
  });

  messenger.route("GET /v1/conferences/:id/invitations", (request) => {
    const plan = plans.get(managedConference(request).id);
    const invitations = plan?.invitations.map((invitation) => invitationRecord(messenger, invitation));
    return { invitations: invitations ?? [], revision: plan?.revision ?? 0 };
  });

  messenger.route("POST /v1/conferences/:id/invitations/:invitation/resend", (request) => {
    const plan = plans.get(managedConference(request).id);
    const invitation = plan?.invitations.find(({ id }) => id === request.param("invitation"));
    if (!plan || invitation?.status !== "active" || !invitation.email) {
      throw new Refusal(404, "invitation_not_found", "Приглашение не найдено.");
    }
    requireRevision(plan, request.body.number("revision"));
    if (invitation.delivery !== "failed") return;
    invitation.delivery = "queued";
    sendMail(plan);
  });

  messenger.route("GET /v1/conferences/:id/calendar.ics", (request) => {
    const conference = conferenceFor(messenger, request);
    const link = `${request.origin}/conference/${conference.joinLinkToken}`;
    return { content: calendarFile(conference, plans.get(conference.id), link) };
  });
}

function requireRevision({ revision }: StoredPlan, known: number): void {
  if (revision !== known) throw planConflict();
}

function planConflict(): Refusal {
  return new Refusal(409, "conference_plan_conflict", "Встреча уже изменилась.");
}

function isCreator(messenger: Messenger, conferenceId: string, user: User): boolean {
  return storedConferences(messenger).get(conferenceId)?.creator === user;
}

function whatIsAnnounced({ title, description, plannedMinutes }: StoredConference, plan?: StoredPlan) {
  return [title, description, plannedMinutes, plan?.next?.series];
}

/** Meetings in a chat are planned by those who manage it. */
function askedChat({ organisation }: Messenger, { user, body }: SignedRequest) {
  const chatId = body.text("chat_conversation_id");
  if (!chatId) return undefined;
  const seat = findSeat(organisation, chatId, user.id);
  requireRight(seat !== undefined && canManage(seat));
  return seat?.conversation;
}

/** A chat that the conference made for itself holds whoever is invited, and nobody else. */
function followInvitees(
  messenger: Messenger,
  conference: StoredConference,
  plan: StoredPlan,
  before: Set<string>,
): void {
  const chat = chatOf(messenger, conference);
  if (!chat || plan.inChat) return;
  for (const id of conference.invitedIds) {
    const user = messenger.organisation.users.get(id);
    if (user) addToChat(messenger, conference, user);
  }
  for (const id of before.difference(conference.invitedIds)) {
    const member = chat.members.get(id);
    if (member) dismissMember(messenger, { conversation: chat, member });
  }
}
