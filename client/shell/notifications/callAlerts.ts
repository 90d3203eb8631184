import { serverNow } from "../../../shared/serverClock.ts";
import { callSigns } from "../../calls/state/callState.ts";
import { callTitleWithKind, conferenceTitle } from "../../calls/state/callTexts.ts";
import { invitationKey } from "../../calls/state/conferenceView.ts";
import { plannedConferenceNotification } from "../../calls/state/conferences/planningTexts.ts";
import { tellOfEnd } from "../../calls/state/conferences/tellOfEnd.ts";
import { ownInvitationGeneration } from "../../calls/state/ringingRules.ts";
import { formatMeetingTime, upcomingPlannedConferences } from "../../conferences/schedule/occurrenceRules.ts";
import { apiGetConference } from "../../core/endpoints/conferences.ts";
import { callDeepLink } from "../../core/links/appLinks.ts";
import { hasErrorStatus } from "../../core/requests/ApiRequestError.ts";
import type { RealtimeEventHandler } from "../../frame/contributions.ts";
import { payloadOf } from "../../frame/realtime/payloads.ts";
import { speak } from "../../look/status/speak.ts";
import { defineResource, type AppRuntime, type Effect, type Feature } from "../../runtime/runtime.ts";
import { currentLogin, currentUserId, type Login } from "../../session/login.ts";
import { RecentIds } from "../realtime/RecentIds.ts";
import { isFreshEvent } from "./messageNotice.ts";
import { canPageSound, closeSystemNotification, isNoticeWanted, showSystemNotification } from "./systemNotification.ts";

const notifiedInvitations = defineResource("notifiedInvitations", "account", () => new RecentIds());

/** Stands for as long as the invitation rings. */
const incomingCallNotice: Effect = {
  id: "incomingCallNotice",
  inputs(app) {
    const call = callToAnnounce(app);
    return [call?.id, ownInvitationGeneration(call, currentUserId(app))];
  },
  run(app) {
    const call = callToAnnounce(app);
    if (!call) return;
    const tag = `call:${call.id}`;
    showSystemNotification(app, {
      title: "Входящий звонок",
      body: callTitleWithKind(call, currentUserId(app)),
      tag,
      url: callDeepLink(call.id),
      action: { callId: call.id },
      // The ringtone is its sound.
      silent: canPageSound(),
      urgency: "critical",
      onClick: () => void app.do.calls.openCall(call.id),
    });
    return () => closeSystemNotification(tag);
  },
};

/** In front of the user the call only rings and is drawn, which does not tell everybody who calls. */
const spokenCall: Effect = {
  id: "spokenCall",
  inputs(app) {
    const { incomingCall: call } = app.slice(callSigns).get();
    return [call?.id, ownInvitationGeneration(call ?? undefined, currentUserId(app))];
  },
  run(app) {
    const { incomingCall: call } = app.slice(callSigns).get();
    if (call && !isNoticeWanted(app)) speak(`Входящий звонок: ${callTitleWithKind(call, currentUserId(app))}`);
  },
};

/** Raised once for each invitation, so that what the user has closed does not come back. */
const conferenceInvitationNotice: Effect = {
  id: "conferenceInvitationNotice",
  inputs(app) {
    const conference = conferenceToAnnounce(app);
    return [conference && invitationKey(conference)];
  },
  run(app) {
    const conference = conferenceToAnnounce(app);
    const notified = app.resource(notifiedInvitations);
    if (!conference || notified.has(invitationKey(conference))) return;
    notified.remember(invitationKey(conference));
    const { id, active_session_id } = conference;
    const tag = `conference-session:${active_session_id}`;
    showSystemNotification(app, {
      title: "Приглашение в конференцию",
      body: conferenceTitle(conference),
      tag,
      // The action alone leads there.
      url: "",
      action: { sessionType: "conference", sessionId: id },
      urgency: "critical",
      onClick: () => void app.do.conferences.openConferenceById(id),
    });
    return () => closeSystemNotification(tag);
  },
};

const tellOfPlan: RealtimeEventHandler = async (app, event) => {
  const login = currentLogin(app);
  if (!login || !isFreshEvent(event)) return;
  const plan = payloadOf<Parameters<typeof plannedConferenceNotification>[1]>(event, "conference_id");
  const news = plannedConferenceNotification(event.type, plan);
  const isCancelled = event.type === "conference.planned.cancelled";
  const isWithdrawn = isCancelled && (await isClosedToUser(login, plan.conference_id));
  if (isWithdrawn) news.title = "Приглашение отозвано";
  if (!isCancelled) news.body += await nextTime(login, plan.conference_id);
  if (!login.isCurrent()) return;
  if (isCancelled && !isWithdrawn) tellOfEnd(app, { ...plan, status: "cancelled" });
  else app.do.status.setNotice(`${news.title}: ${news.body}`);
  showSystemNotification(app, {
    ...news,
    url: "",
    silent: true,
    onClick: () => void app.do.conferences.openConferenceById(plan.conference_id),
  });
};

export const callAlerts: Feature = {
  events: {
    "conference.planned.invited": tellOfPlan,
    "conference.planned.updated": tellOfPlan,
    "conference.planned.cancelled": tellOfPlan,
  },
  effects: [incomingCallNotice, spokenCall, conferenceInvitationNotice],
};

/** " · 18 мая, 11:00": when to come, which the event doesn't say. Without an answer, the news comes without it. */
async function nextTime({ accessToken }: Login, conferenceId: string): Promise<string> {
  const reply = await apiGetConference(accessToken, conferenceId).catch(() => null);
  const [next] = upcomingPlannedConferences(reply ? [reply.conference] : [], serverNow());
  return next ? ` · ${formatMeetingTime(next.planned_start_at)}` : "";
}

/** As it is to whoever was taken off its list. The others still meet. */
function isClosedToUser({ accessToken }: Login, conferenceId: string): Promise<boolean> {
  return apiGetConference(accessToken, conferenceId).then(
    () => false,
    (error: unknown) => hasErrorStatus(error, 403, 404),
  );
}

function conferenceToAnnounce(app: AppRuntime) {
  const { ringingConference: conference } = app.slice(callSigns).get();
  return conference && isNoticeWanted(app) ? conference : undefined;
}

function callToAnnounce(app: AppRuntime) {
  const { incomingCall } = app.slice(callSigns).get();
  return incomingCall && isNoticeWanted(app) ? incomingCall : undefined;
}
