import type { Call } from "../../records/call.ts";
import { isBridgedCallRoom } from "../engine/room/joinRules.ts";
import { canRejoinCall, isCallEngaged } from "./callEngagementRules.ts";
import type { CallsState, ConversationCallState } from "./callState.ts";

type CallsById = CallsState["callsById"];

/** Those that concern this device, the most important first: its own before one on another device, then the newest. */
export function findEngagedCalls(callsById: CallsById, userId: string): Call[] {
  const elsewhere = (call: Call) => Number(canRejoinCall(call, userId));
  return Object.values(callsById)
    .filter((call) => isCallEngaged(call, userId))
    .sort((a, b) => elsewhere(a) - elsewhere(b) || (b.created_at ?? "").localeCompare(a.created_at ?? ""));
}

/** In the order in which they came, so that a further one never takes the place of what the user is about to press. */
export function findRingingCalls(callsById: CallsById, userId: string): Call[] {
  return Object.values(callsById).filter((call) => ringsHere(call, userId));
}

export function ringsHere(call: Call, userId: string): boolean {
  const isInvited = call.participants.some(({ user_id, state }) => user_id === userId && state === "ringing");
  return isInvited && isCallEngaged(call, userId) && comesFromOutside(call, userId);
}

/** A telephone call that is bridged into a room rings even for the user who has created it. */
export function comesFromOutside(call: Call, userId: string): boolean {
  return call.created_by !== userId || isBridgedCallRoom(call);
}

export function ownInvitationGeneration(call: Call | undefined, userId: string): number | undefined {
  return call?.participants.find(({ user_id }) => user_id === userId)?.invitation_generation;
}

export function callMarksByConversation(callsById: CallsById, userId: string): Record<string, ConversationCallState> {
  const marks: Record<string, ConversationCallState> = {};
  for (const call of Object.values(callsById)) {
    if (!call.origin_conversation_id || !isCallEngaged(call, userId)) continue;
    const rings = call.status === "ringing";
    marks[call.origin_conversation_id] = {
      status: rings ? "ringing" : "active",
      incoming: rings && comesFromOutside(call, userId),
      kind: call.kind,
    };
  }
  return marks;
}
