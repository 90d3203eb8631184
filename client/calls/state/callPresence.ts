import type { CallPresence } from "../../../shared/desktop/callPresence.ts";
import { byDeviceClock } from "../../../shared/serverClock.ts";
import { totalUnread } from "../../conversations/list/listViews.ts";
import { isTransientRequestError } from "../../conversations/loadFailure.ts";
import { isDesktop } from "../../core/desktop/bridge.ts";
import { apiSubscribeCallMini } from "../../core/endpoints/calls.ts";
import { apiSubscribeConferenceMini } from "../../core/endpoints/conferences.ts";
import { mediaUrl } from "../../core/media/mediaUrl.ts";
import type { AppRuntime, Effect } from "../../runtime/runtime.ts";
import { currentLogin, currentUserId } from "../../session/login.ts";
import { currentSessionKey } from "../../session/sessionState.ts";
import { after } from "../engine/room/Reaction.ts";
import { mediaServerAddress } from "./callConfiguration.ts";
import { callSigns } from "./callState.ts";
import {
  callMemberName,
  callParticipantCount,
  callParticipantCountLabel,
  callStartedAt,
  callTitle,
  conferenceTitle,
} from "./callTexts.ts";
import { activeCallOf, activeCallSession, callView, type SessionKey } from "./callView.ts";
import { attendanceOf } from "./conferences/attendance.ts";
import { conferenceToCallRecord } from "./conferences/conferenceCallRecord.ts";
import { activeConferenceOf } from "./conferenceState.ts";
import { comesFromOutside, ringsHere } from "./ringingRules.ts";

/** Nobody can ask for the picture again in the compact window. */
const MINI_RETRY_MS = 2000;

/** What the host's tray and the compact window know of the call or conference. A browser has neither. */
export const presenceEffect: Effect = {
  id: "calls.presence",
  inputs: (app) =>
    isDesktop() && activeCallSession(app)
      ? [
          activeCallOf(app),
          activeConferenceOf(app),
          attendanceOf(app, activeConferenceOf(app)),
          app.slice(callView).get(),
          totalUnread(app).total,
          mediaServerAddress(app),
        ]
      : [],
  run: (app) => app.slice(callSigns).set({ callPresence: isDesktop() ? buildCallPresence(app) : null }),
};

/** The compact window joins the media room by itself, only to watch. */
export const miniSubscriptionEffect: Effect = {
  id: "calls.miniSubscription",
  inputs: (app) => [joinedSession(app)?.sessionId, currentSessionKey(app)],
  run(app) {
    const session = joinedSession(app);
    const login = currentLogin(app);
    if (!session || !login || !isDesktop()) return app.slice(callView).set({ miniWindowJoinToken: null });
    const { sessionType, sessionId } = session;
    const leaving = new AbortController();
    const subscribe = sessionType === "call" ? apiSubscribeCallMini : apiSubscribeConferenceMini;

    async function ask(accessToken: string): Promise<void> {
      let joinToken: string | undefined;
      try {
        joinToken = (await subscribe(accessToken, sessionId)).join_token;
      } catch (error) {
        console.warn("Unable to prepare desktop mini LiveKit subscription", error);
        if (isTransientRequestError(error)) after(MINI_RETRY_MS, leaving.signal, () => ask(accessToken));
      }
      if (leaving.signal.aborted || joinedSession(app)?.sessionId !== sessionId) return;
      app.slice(callView).set({ miniWindowJoinToken: joinToken ? { sessionType, sessionId, joinToken } : null });
    }
    void ask(login.accessToken);
    return () => leaving.abort();
  },
};

function joinedSession(app: AppRuntime): SessionKey | null {
  return app.slice(callView).get().callControls.joined ? activeCallSession(app) : null;
}

function buildCallPresence(app: AppRuntime): CallPresence | null {
  const conference = activeConferenceOf(app);
  const call = activeCallOf(app) ?? (conference && conferenceToCallRecord(conference));
  if (!call) return null;
  const userId = currentUserId(app);
  const { callControls, miniWindowJoinToken } = app.slice(callView).get();
  const attendance = conference && attendanceOf(app, conference);
  const title = conference ? conferenceTitle(conference) : callTitle(call, userId);
  const other = call.participants.find(({ user_id }) => user_id !== userId) ?? call.participants[0];
  const rings = call.status === "ringing";
  // Whoever is added to a running call is rung as well.
  const isIncoming = ringsHere(call, userId);
  const talk = call.kind === "video" ? "Видеоразговор" : "Аудиозвонок";
  return {
    ...callControls,
    sessionType: conference ? "conference" : "call",
    sessionId: call.id,
    title,
    subtitle: isIncoming ? "Входящий звонок" : rings ? "Идёт вызов" : talk,
    kind: call.kind,
    startedAt: byDeviceClock(callStartedAt(call)),
    participantCount: attendance ? attendance.count : callParticipantCount(call),
    attendanceLabel: callParticipantCountLabel(call, attendance),
    participantLabel: other ? callMemberName(other) : title,
    avatarUrl: mediaUrl(other?.avatar_url, currentLogin(app)?.accessToken),
    unreadCount: totalUnread(app).total,
    incoming: isIncoming || (rings && comesFromOutside(call, userId)),
    miniLiveKitUrl: mediaServerAddress(app),
    miniJoinToken: miniWindowJoinToken?.joinToken,
  };
}
