import type { CallPresence, CallSessionType } from "../../../shared/desktop/callPresence.ts";
import type { Call, CallHistoryEntry, CallKind } from "../../records/call.ts";
import type { Conference } from "../../records/conference.ts";
import { defineResource } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";

export interface ConversationCallState {
  readonly status: "ringing" | "active";
  readonly incoming: boolean;
  readonly kind: CallKind;
}

export interface MiniWindowJoinToken {
  readonly sessionType: CallSessionType;
  readonly sessionId: string;
  readonly joinToken: string;
}

export const calls = defineSlice("calls", "account", () => ({
  callsById: {} as Readonly<Record<string, Call>>,
  /** The call that the panel shows: always one of `callsById`, or empty, as it is while the panel shows a conference. */
  activeCallId: "",
  /** The call or conference in the panel has made room for the pages. */
  callMinimized: false,
  /** Newest first. */
  callHistory: [] as readonly CallHistoryEntry[],
}));

export type CallsState = ReturnType<typeof calls.initial>;

/** What follows from the calls for the rest of the window. Kept by effects, so that its readers need none of the rules. */
export const callSigns = defineSlice("callSigns", "account", () => ({
  incomingCall: null as Call | null,
  /** Those that ring while something else is in the panel. Each stays one until it is settled, or opened. */
  waitingCalls: [] as readonly Call[],
  ringingConference: null as Conference | null,
  callPresence: null as CallPresence | null,
  callStateByConversation: {} as Readonly<Record<string, ConversationCallState>>,
}));

/** Rises with every action on a call: a list that was asked for before it knows nothing of its outcome. */
export const callActions = defineResource("callActions", "account", () => ({
  callActionGeneration: 0,
  lastByCall: new Map<string, number>(),
  /** What the user was told when the last one failed. */
  failure: { callId: "", text: "" },
}));

export function isLiveCall({ status }: Pick<Call, "status">): boolean {
  return status === "ringing" || status === "active";
}
