import type { CallKind, CallParticipantState, CallStatus } from "../../../../client/records/call.ts";
import type { Messenger } from "../../messenger.ts";
import type { User } from "../../organisation.ts";
import { sampleCalls } from "./sampleCalls.ts";

/** Devices that meet in a room of the media server, for a call or for a session of a conference. */
export interface MediaRoom {
  id: string;
  /** It came from a telephone. */
  isInbound?: boolean;
  /** By identity. */
  endpoints: Map<string, Endpoint>;
}

export interface StoredCall extends MediaRoom {
  conversationId: string;
  kind: CallKind;
  status: CallStatus;
  createdBy: CallDevice;
  createdAt: number;
  answeredAt?: number;
  endedAt?: number;
  /** By user id, in the order of their first invitations. */
  participants: Map<string, Participant>;
}

export interface Participant {
  user: User;
  state: CallParticipantState;
  generation: number;
  invitedAt: number;
  joinedAt?: number;
  leftAt?: number;
}

export interface CallDevice {
  user: User;
  deviceId: string;
}

export interface Endpoint extends CallDevice {
  joinedAt: number;
  leftAt?: number;
  /** Its last sign of life. */
  seenAt: number;
  videoEnabled: boolean;
  microphoneMuted: boolean;
  /** No page is behind it: the media server plays its part. */
  played?: { sharesScreen: boolean };
}

/** With more, clients would take the call for a conference. */
export const MAX_PARTICIPANTS = 5;

/** By id, oldest first. */
export function storedCalls(messenger: Messenger): Map<string, StoredCall> {
  return messenger.keep("calls", () => sampleCalls(messenger.organisation));
}

export function isLive({ status }: StoredCall): boolean {
  return status === "ringing" || status === "active";
}

export function liveCalls(messenger: Messenger): StoredCall[] {
  return [...storedCalls(messenger).values().filter(isLive)];
}

/** Whether the user is in the call, or is being rung for it. */
export function takesPart(call: StoredCall, userId: string): boolean {
  const state = call.participants.get(userId)?.state;
  return state === "joined" || state === "ringing";
}

export function participantsIn(call: StoredCall, state: CallParticipantState): Participant[] {
  return [...call.participants.values()].filter((participant) => participant.state === state);
}

export function joinedEndpoints({ endpoints }: MediaRoom): Endpoint[] {
  return [...endpoints.values()].filter(({ leftAt }) => leftAt === undefined);
}

export function joinedEndpoint({ endpoints }: MediaRoom, device: CallDevice): Endpoint | undefined {
  const endpoint = endpoints.get(identityOf(device));
  return endpoint?.leftAt === undefined ? endpoint : undefined;
}

/** A device's name in the media room. */
export function identityOf({ user, deviceId }: CallDevice): string {
  return `${user.id}:${deviceId}`;
}

export function roomOf({ id, isInbound }: MediaRoom): string {
  return `velmo-${isInbound ? "inbound" : "call"}-${id}`;
}
