import { findConversation } from "../../../conversations/list/conversationList.ts";
import { apiGetConference } from "../../../core/endpoints/conferences.ts";
import { statusLine } from "../../../frame/status/statusLine.ts";
import type { InvitationResolution } from "../../../records/call.ts";
import type { Conference } from "../../../records/conference.ts";
import { keepIfSame } from "../../../records/sameRecord.ts";
import type { AppRuntime } from "../../../runtime/runtime.ts";
import { currentLogin, currentUserId } from "../../../session/login.ts";
import { callInvitations } from "../CallInvitationTracker.ts";
import { conferenceTitle } from "../callTexts.ts";
import { activeSessionId, closeCallPanel } from "../callView.ts";
import { attendanceStore } from "./attendance.ts";
import { mergeConferenceRecord } from "./conferenceMerge.ts";
import { hasConferenceChat } from "./conferenceRules.ts";
import { conferences, findConference } from "../conferenceState.ts";
import { selectedConference } from "../conferenceView.ts";
import { conferenceJoins } from "./conferenceJoins.ts";
import { conferenceLoads } from "./conferenceLoads.ts";
import { tellOfEnd } from "./tellOfEnd.ts";

/** For news and readings, which may be late or silent about this device. */
export function applyConferenceSnapshot(app: AppRuntime, snapshot: Conference): void {
  const invitations = app.resource(callInvitations);
  const userId = currentUserId(app);
  const isStale = !invitations.acceptConferenceSnapshot(snapshot, userId);
  if (isStale && snapshot.current_user_invitation_state) return;
  resolveConferenceInvitation(app, snapshot);
  storeConference(app, mergeConferenceRecord(findConference(app, snapshot.id), snapshot));
}

/**
 * For the server's answer to this device, which replaces the record and comes first in the list. It need not repeat the
 * link, without which a guest could read no more of the meeting.
 */
export function storeConference(app: AppRuntime, conference: Conference): void {
  const { list } = app.slice(conferences).get();
  const held = findConference(app, conference.id);
  const join_link_token = conference.join_link_token || held?.join_link_token;
  const next = keepIfSame(held, { ...conference, join_link_token });
  if (next !== list[0]) setConferences(app, [next, ...list.filter((other) => other !== held)]);
}

/** The one way into the list, for whichever source: the panel, the open page, the chat list and the attendance follow it. */
export function setConferences(app: AppRuntime, list: readonly Conference[]): void {
  const before = new Map(
    app
      .slice(conferences)
      .get()
      .list.map((conference) => [conference.id, conference]),
  );
  app.slice(conferences).set({ list });
  for (const conference of list) {
    const held = before.get(conference.id);
    if (conference !== held) followRecord(app, conference, held);
  }
}

function followRecord(app: AppRuntime, conference: Conference, held: Conference | undefined) {
  app.resource(attendanceStore).seed(conference);
  const chat = hasConferenceChat(conference) ? conference.chat_conversation : undefined;
  // A listed chat has its own news.
  if (chat && !findConversation(app, chat.id)) app.do.conversations.upsertConversation(chat);
  if (conference.current_user_join_state === "rejected") app.resource(conferenceJoins).intents.cancel(conference);
  if (held) followEnd(app, conference, held);
}

/** Whoever is in the meeting, before its page or waits for an answer is told when that goes away by itself. */
function followEnd(app: AppRuntime, conference: Conference, held: Conference) {
  const { id, current_user_join_state: joinState } = conference;
  const isOut = activeSessionId(app) === id && !isInRoom(conference);
  const isOver = hasStopped(held, conference);
  const isPageOpen = selectedConference(app)?.id === id;
  const hasAsked = held.current_user_join_state === "pending_approval";
  const title = `«${conferenceTitle(conference)}»`;
  if (isOut) closeCallPanel(app, id);
  if (isOver && isPageOpen) {
    app.resource(conferenceJoins).intents.cancel(conference);
    app.do.navigation.closeDetailsPanel();
  }
  if (isOver) {
    if (isOut || isPageOpen || hasAsked) tellOfEnd(app, conference);
  } else if (isOut) {
    // While the shell is busy, the user is on the way into another conversation.
    if (!app.slice(statusLine).get().busy) app.do.status.setErrorText(`Вы больше не в конференции ${title}`);
  } else if (hasAsked && !isPageOpen && joinState && joinState !== "pending_approval") {
    // A later look at the page enters nothing.
    app.resource(conferenceJoins).intents.cancel(conference);
    app.do.status.setNotice(`Вход на встречу ${title} ${joinState === "approved" ? "подтверждён" : "отклонён"}`);
  }
}

/** One that was over already has been opened to be looked at. */
function hasStopped(held: Conference, { status }: Conference): boolean {
  return status !== "ongoing" && status !== held.status && (held.status === "ongoing" || held.status === "planned");
}

/** Once it no longer rings, no late snapshot may make it ring again. */
export function resolveConferenceInvitation(app: AppRuntime, conference: Conference): void {
  const { active_session_id: sessionId, current_user_invitation_state: state } = conference;
  if (!sessionId || !state || state === "ringing") return;
  app.resource(callInvitations).resolve(invitationOutcome(app, conference, state));
}

export function invitationOutcome(app: AppRuntime, conference: Conference, reason: string): InvitationResolution {
  return {
    conference_session_id: conference.active_session_id,
    recipient_user_id: currentUserId(app),
    invitation_generation: conference.current_user_invitation_generation ?? 1,
    reason,
  };
}

/** What was asked for before this knows nothing of what has just been done. */
export function invalidateConferencesRefresh(app: AppRuntime): void {
  app.resource(conferenceLoads).epoch++;
}

/** A look at the record beside its news. Whatever fails is left to the next one. */
export async function refreshConferenceSnapshot(app: AppRuntime, conferenceId: string): Promise<void> {
  const login = currentLogin(app);
  if (!login) return;
  const { epoch } = app.resource(conferenceLoads);
  const held = findConference(app, conferenceId);
  const reply = await apiGetConference(login.accessToken, conferenceId, held?.join_link_token).catch(() => null);
  const isCurrent = login.isCurrent() && app.resource(conferenceLoads).epoch === epoch;
  // News that has crossed the answer brought the whole record.
  if (reply && isCurrent && findConference(app, conferenceId) === held) applyConferenceSnapshot(app, reply.conference);
}

/** This device has, or may have at once, the media of a running session. */
export function isInRoom(conference: Conference | undefined): boolean {
  return conference?.status === "ongoing" && Boolean(conference.join_token);
}
