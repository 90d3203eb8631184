import { findConversation } from "../../conversations/list/conversationList.ts";
import { defineResource, type AppRuntime, type Effect } from "../../runtime/runtime.ts";
import { currentUserId } from "../../session/login.ts";
import { ringtoneState } from "../../session/personalMedia/personalMediaState.ts";
import { isBridgedCallRoom } from "../engine/room/joinRules.ts";
import { CallAudioPlayer, type RingingCall } from "../engine/sounds/CallAudioPlayer.ts";
import { isOutgoingRingbackState } from "./callEngagementRules.ts";
import { calls, callSigns } from "./callState.ts";
import { invitationKey } from "./conferenceView.ts";
import { isBusyTalking } from "./conferences/ringingConference.ts";
import { findRingingCalls, ownInvitationGeneration } from "./ringingRules.ts";

export const callAudioPlayer = defineResource("callAudioPlayer", "device", () => new CallAudioPlayer());

export const ringEffect: Effect = {
  id: "calls.ring",
  inputs: (app) => [
    app.slice(calls).get().callsById,
    app.slice(callSigns).get().ringingConference,
    isBusyTalking(app),
    app.slice(ringtoneState).get().url,
  ],
  run(app) {
    const player = app.resource(callAudioPlayer);
    const sound = wantedSound(app);
    player.setCall(sound);
    if (!sound) return;
    const listening = new AbortController();
    for (const gesture of ["pointerdown", "keydown"]) {
      window.addEventListener(gesture, () => void player.unlock(), { signal: listening.signal, capture: true });
    }
    return () => listening.abort();
  },
};

/** At the press, not when the server has answered it. */
export function silenceOwnInvitation(app: AppRuntime, callId: string): void {
  const generation = ownInvitationGeneration(app.slice(calls).get().callsById[callId], currentUserId(app));
  app.resource(callAudioPlayer).silenceCall(callId, generation ?? 1);
}

/** Whoever is called hears that before an invitation to a conference. */
function wantedSound(app: AppRuntime): RingingCall | null {
  const { ringingConference } = app.slice(callSigns).get();
  const callSound = wantedCallSound(app);
  if (callSound || !ringingConference || isBusyTalking(app)) return callSound;
  return { id: invitationKey(ringingConference), kind: "incoming", url: app.slice(ringtoneState).get().url };
}

/** A second call adds nothing to the ringing of the first, and takes it over when that is settled. */
function wantedCallSound(app: AppRuntime): RingingCall | null {
  const userId = currentUserId(app);
  const { callsById } = app.slice(calls).get();
  const [ringing] = findRingingCalls(callsById, userId);
  if (ringing) {
    const invitationGeneration = ownInvitationGeneration(ringing, userId) ?? 1;
    return { id: ringing.id, kind: "incoming", invitationGeneration, url: app.slice(ringtoneState).get().url };
  }
  const placed = Object.values(callsById).find((call) => {
    const chatType = findConversation(app, call.origin_conversation_id ?? "")?.type;
    return isOutgoingRingbackState(call, userId, chatType) && !isBridgedCallRoom(call);
  });
  return placed ? { id: placed.id, kind: "ringback" } : null;
}
