import type { CallPresence } from "../../../shared/desktop/callPresence.ts";
import { unreadTotals } from "../../conversations/list/listViews.ts";
import { isDesktop } from "../../core/desktop/bridge.ts";
import { apiSubscribeCallMini } from "../../core/endpoints/calls.ts";
import { mediaUrl } from "../../core/media/mediaUrl.ts";
import type { AppRuntime, Effect } from "../../runtime/runtime.ts";
import { currentLogin, currentUserId } from "../../session/login.ts";
import { currentSessionKey } from "../../session/sessionState.ts";
import { mediaServerAddress } from "./callConfiguration.ts";
import { calls, callSigns } from "./callState.ts";
import { callMemberName, callParticipantCount, callStartedAt, callTitle } from "./callTexts.ts";
import { activeCallOf, callView } from "./callView.ts";
import { comesFromOutside } from "./ringingRules.ts";

/** What the host's tray and the compact window know of the call. A browser has neither. */
export const presenceEffect: Effect = {
  id: "calls.presence",
  inputs: (app) =>
    isDesktop() && activeCallOf(app)
      ? [
          activeCallOf(app),
          app.slice(callView).get(),
          app.slice(callSigns).get().incomingCall,
          unreadTotals(app).total,
          mediaServerAddress(app),
        ]
      : [],
  run: (app) => app.slice(callSigns).set({ callPresence: isDesktop() ? buildCallPresence(app) : null }),
};

/** The compact window joins the media room by itself, only to watch. */
export const miniSubscriptionEffect: Effect = {
  id: "calls.miniSubscription",
  inputs: (app) => [joinedCallId(app), currentSessionKey(app)],
  run(app) {
    const sessionId = joinedCallId(app);
    const login = currentLogin(app);
    if (!sessionId || !login || !isDesktop()) return app.slice(callView).set({ miniWindowJoinToken: null });
    let abandoned = false;
    const keep = (joinToken?: string) => {
      if (abandoned || joinedCallId(app) !== sessionId) return;
      app
        .slice(callView)
        .set({ miniWindowJoinToken: joinToken ? { sessionType: "call", sessionId, joinToken } : null });
    };
    apiSubscribeCallMini(login.accessToken, sessionId).then(
      (reply) => keep(reply.join_token),
      (error: unknown) => {
        console.warn("Unable to prepare desktop mini LiveKit subscription", error);
        keep();
      },
    );
    return () => void (abandoned = true);
  },
};

function joinedCallId(app: AppRuntime): string {
  return app.slice(callView).get().callControls.joined ? app.slice(calls).get().activeCallId : "";
}

function buildCallPresence(app: AppRuntime): CallPresence | null {
  const call = activeCallOf(app);
  if (!call) return null;
  const userId = currentUserId(app);
  const { callControls, miniWindowJoinToken } = app.slice(callView).get();
  const title = callTitle(call, userId);
  const other = call.participants.find(({ user_id }) => user_id !== userId) ?? call.participants[0];
  const rings = call.status === "ringing";
  // Whoever is added to a running call is rung as well.
  const ringsHere = app.slice(callSigns).get().incomingCall?.id === call.id;
  const talk = call.kind === "video" ? "Видеоразговор" : "Аудиозвонок";
  return {
    ...callControls,
    sessionType: "call",
    sessionId: call.id,
    title,
    subtitle: ringsHere ? "Входящий звонок" : rings ? "Идёт вызов" : talk,
    kind: call.kind,
    startedAt: callStartedAt(call),
    participantCount: callParticipantCount(call),
    participantLabel: other ? callMemberName(other) : title,
    avatarUrl: mediaUrl(other?.avatar_url, currentLogin(app)?.accessToken),
    unreadCount: unreadTotals(app).total,
    incoming: ringsHere || (rings && comesFromOutside(call, userId)),
    miniLiveKitUrl: mediaServerAddress(app),
    miniJoinToken: miniWindowJoinToken?.joinToken,
  };
}
