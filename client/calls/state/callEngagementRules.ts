import type { Call, InvitationResolution } from "../../records/call.ts";
import type { ConversationType } from "../../records/conversation.ts";

/** The user is in the call on another device, and this one could join too. */
export function canRejoinCall(call: Call, userId: string): boolean {
  const deviceIsFree = call.current_device_state === "can_join" || call.current_device_state === "left";
  return call.status === "active" && deviceIsFree && participantOf(call, userId)?.state === "joined";
}

/** The call goes on without the user. This device was in it, rang, or showed that another one was in it. */
export function hasGoneOnWithout(before: Call, now: Call, userId: string): boolean {
  const hasJustLeft = before.current_device_state !== "left" && now.current_device_state === "left";
  return now.status === "active" && hasJustLeft && !canRejoinCall(now, userId);
}

export function isCallEngaged(call: Call, userId: string): boolean {
  const live = call.status === "active" || call.status === "ringing";
  const deviceTakesPart = call.current_device_state === "joined" || call.current_device_state === "ringing";
  return (live && deviceTakesPart) || canRejoinCall(call, userId);
}

/** This device placed a direct call that nobody has answered yet, so it plays the ringback tone. */
export function isOutgoingRingbackState(call: Call, userId: string, chatType: ConversationType | undefined): boolean {
  const placedHere = call.created_by === userId && call.initiated_by_current_device === true;
  if (call.status !== "ringing" || chatType !== "dm" || !placedHere || call.current_device_state !== "joined")
    return false;
  const othersStates = call.participants.filter(({ user_id }) => user_id !== userId).map(({ state }) => state);
  return othersStates.includes("ringing") && !othersStates.includes("joined");
}

/** How the user's invitation ended, once it no longer rings. */
export function invitationOutcomeReceipt(call: Call, userId: string): InvitationResolution | undefined {
  const participant = participantOf(call, userId);
  if (!participant || participant.state === "ringing") return undefined;
  return {
    call_id: call.id,
    recipient_user_id: userId,
    invitation_generation: participant.invitation_generation ?? 1,
    reason: participant.state === "joined" ? "answered" : participant.state,
  };
}

function participantOf(call: Call, userId: string) {
  return call.participants.find(({ user_id }) => user_id === userId);
}
