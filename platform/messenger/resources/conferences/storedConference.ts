import type { ConferenceJoinPolicy, ConferenceStatus } from "../../../../client/records/conference.ts";
import { isRoomParticipantAdmitted, type RoomParticipant } from "../../../../shared/rooms/roomRecords.ts";
import type { Messenger } from "../../messenger.ts";
import type { Conversation, User } from "../../organisation.ts";
import { joinedEndpoints, type MediaRoom } from "../calls/storedCall.ts";

/** One for all the meetings that are held under it. The last session may be running. */
export interface StoredConference {
  id: string;
  title: string;
  description: string;
  creator: User;
  createdAt: number;
  spaceId?: string;
  /** Its members belong to the conference. A planned one may get its chat with its first meeting. */
  chatId?: string;
  /** Those who belong to it beside the members of its chat. */
  invitedIds: Set<string>;
  /** The permanent conference of its chat, which starts anew whenever somebody calls there. */
  reusable: boolean;
  cancelledAt?: number;
  /** The next meeting. For a series, planning moves it on. */
  plannedStartAt?: number;
  plannedMinutes: number;
  joinPolicy: ConferenceJoinPolicy;
  password?: StoredPassword;
  joinLinkToken: string;
  autoStartRecording: boolean;
  /** Oldest first. */
  sessions: ConferenceSession[];
}

export interface StoredPassword {
  salt: string;
  hash: string;
}

export interface ConferenceSession extends MediaRoom {
  /** As they were when it began, for the history. */
  title: string;
  startedAt: number;
  startedBy: User;
  endedAt?: number;
  /** Everybody who was called, asked to come in or was there, by user id. */
  people: Map<string, SessionPerson>;
  /** Meeting rooms that were invited or asked to come in, as everybody is told of them. */
  rooms?: SessionRoom[];
  recording?: StoredRecording;
}

export type SessionRoom = RoomParticipant & { name: string; livekit_identity: string };

export interface SessionPerson {
  user: User;
  /** Members need none. Until it is "approved", a guest gets nothing of the meeting. */
  admission?: "pending_approval" | "approved" | "rejected";
  invitation?: SessionInvitation;
  firstJoinedAt?: number;
  joinedAt?: number;
  leftAt?: number;
}

export interface SessionInvitation {
  state: "ringing" | "answered" | "declined" | "unanswered" | "cancelled";
  /** Rises with every call of the same person to the same session. */
  generation: number;
  /** Rises with every change. */
  revision: number;
  deadline: number;
  settledAt?: number;
  /** Of the request that made it, so that a repeated one rings nobody twice. */
  key?: string;
}

export interface StoredRecording {
  id: string;
  status: "recording" | "processing" | "posted" | "failed";
  startedAt: number;
  stoppedAt?: number;
  /** What is made of it afterwards, in the words of the client's record. */
  outcome?: Record<string, unknown>;
}

/** By id, oldest first. */
export function storedConferences(messenger: Messenger): Map<string, StoredConference> {
  return messenger.keep("conferences", () => new Map<string, StoredConference>());
}

export function runningSession({ sessions }: StoredConference): ConferenceSession | undefined {
  const last = sessions.at(-1);
  return last?.endedAt === undefined ? last : undefined;
}

export function runningSessions(messenger: Messenger): ConferenceSession[] {
  return [...storedConferences(messenger).values()].flatMap((conference) => runningSession(conference) ?? []);
}

export function findSession(messenger: Messenger, sessionId: string) {
  for (const conference of storedConferences(messenger).values()) {
    const session = conference.sessions.find(({ id }) => id === sessionId);
    if (session) return { conference, session };
  }
  return undefined;
}

export function statusOf(conference: StoredConference): ConferenceStatus {
  const last = conference.sessions.at(-1);
  if (runningSession(conference)) return "ongoing";
  if (conference.cancelledAt !== undefined) return "cancelled";
  return !last || (conference.plannedStartAt ?? 0) > last.startedAt ? "planned" : "finished";
}

export function chatOf({ organisation }: Messenger, { chatId }: StoredConference): Conversation | undefined {
  return organisation.conversations.get(chatId ?? "");
}

/** Whether the user may come in without being let in. */
export function belongsTo(messenger: Messenger, conference: StoredConference, user: User): boolean {
  if (chatOf(messenger, conference)?.members.has(user.id)) return true;
  return !conference.reusable && (conference.creator === user || conference.invitedIds.has(user.id));
}

/** Without those who were not let in. */
export function invitedPeople({ people }: ConferenceSession): SessionPerson[] {
  return [...people.values()].filter(({ admission }) => admission === undefined || admission === "approved");
}

export function isConnected(session: ConferenceSession, user: User): boolean {
  return joinedEndpoints(session).some((endpoint) => endpoint.user === user);
}

/** A meeting room holds its meeting open, though nobody is signed in there. */
export function hasNobody(session: ConferenceSession): boolean {
  return joinedEndpoints(session).length === 0 && !session.rooms?.some(isRoomParticipantAdmitted);
}
