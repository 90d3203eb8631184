// How a conference goes from its plan to its end. Who may do what is the routes' business.
import { randomUUID } from "node:crypto";
import { audience, tellConversation } from "../../chats/announcements.ts";
import { addConversation, addMember } from "../../chats/membership.ts";
import type { Caller } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import type { User } from "../../organisation.ts";
import { castPlayedParts, evictSoon, followCallActivity } from "../calls/callNews.ts";
import { type Endpoint, identityOf, joinedEndpoint, joinedEndpoints } from "../calls/storedCall.ts";
import { announceAttendance, announceConference, announceInvitation } from "./conferenceNews.ts";
import { startRecording, stopRecording } from "./recording.ts";
import {
  chatOf,
  type ConferenceSession,
  hasNobody,
  isConnected,
  runningSession,
  type SessionInvitation,
  type SessionPerson,
  storedConferences,
  type StoredConference,
} from "./storedConference.ts";

type NewConference = Pick<StoredConference, "title" | "creator"> & Partial<StoredConference>;

export interface EntryMedia {
  videoEnabled: boolean;
  microphoneMuted: boolean;
}

/** Nobody hears of it yet: its plan may have to be added first. */
export function addConference(messenger: Messenger, details: NewConference): StoredConference {
  const conference: StoredConference = {
    id: randomUUID(),
    description: "",
    createdAt: Date.now(),
    invitedIds: new Set(),
    reusable: false,
    plannedMinutes: 60,
    joinPolicy: "approval_required",
    joinLinkToken: randomUUID(),
    autoStartRecording: false,
    sessions: [],
    ...details,
  };
  storedConferences(messenger).set(conference.id, conference);
  return conference;
}

/** Gives the conference its own chat, unless it has one. */
export function openChat(messenger: Messenger, conference: StoredConference): void {
  if (chatOf(messenger, conference)) return;
  const { organisation, happenings } = messenger;
  const invited = [...conference.invitedIds].flatMap((id) => organisation.users.get(id) ?? []);
  const { title, spaceId, creator } = conference;
  const chat = addConversation(organisation, { type: "group", title, spaceId }, [creator, ...invited]);
  conference.chatId = chat.id;
  for (const seat of audience(messenger, chat)) tellConversation(messenger, seat, "conversation.created");
  happenings.emit("joined", chat, invited);
}

/** Whoever was let in also belongs to the chat, with what was written there before. */
export function addToChat(messenger: Messenger, conference: StoredConference, user: User): void {
  const chat = chatOf(messenger, conference);
  if (!chat || chat.members.has(user.id)) return;
  addMember(chat, user);
  for (const seat of audience(messenger, chat)) {
    tellConversation(messenger, seat, seat.member.user === user ? "conversation.created" : "conversation.updated");
  }
  messenger.happenings.emit("joined", chat, [user]);
}

/** Begins a meeting, and rings for everybody who belongs to it. */
export function startConference(
  messenger: Messenger,
  conference: StoredConference,
  startedBy: User,
): ConferenceSession {
  const running = runningSession(conference);
  if (running) return running;
  const session = openSession(messenger, conference, startedBy);
  const chat = chatOf(messenger, conference);
  const members = chat?.type === "group" ? [...chat.members.values()].map(({ user }) => user) : [];
  const called = members.filter((user) => user !== startedBy && !user.isVirtual && !user.suspended);
  for (const user of called) ringForConference(messenger, conference, session, user);
  return session;
}

/** The same without a ring. */
export function openSession(messenger: Messenger, conference: StoredConference, startedBy: User): ConferenceSession {
  openChat(messenger, conference);
  const session: ConferenceSession = {
    id: randomUUID(),
    title: conference.title,
    startedAt: Date.now(),
    startedBy,
    people: new Map(),
    endpoints: new Map(),
  };
  conference.sessions.push(session);
  messenger.happenings.emit("conferenceStarted", conference, session);
  announceConference(messenger, conference, "conference.created");
  return session;
}

export function ringForConference(
  messenger: Messenger,
  conference: StoredConference,
  session: ConferenceSession,
  user: User,
  key?: string,
): void {
  const person = personIn(session, user);
  const { generation = 0, revision = 0 } = person.invitation ?? {};
  const deadline = Date.now() + messenger.settings.ringSeconds * 1000;
  person.invitation = { state: "ringing", generation: generation + 1, revision: revision + 1, deadline, key };
  announceInvitation(messenger, conference, session, person);
  messenger.happenings.emit("conferenceRung", conference, user);
}

export function settleInvitation(
  messenger: Messenger,
  conference: StoredConference,
  session: ConferenceSession,
  person: SessionPerson,
  state: SessionInvitation["state"],
): void {
  const { invitation } = person;
  if (invitation?.state !== "ringing") return;
  Object.assign(invitation, { state, revision: invitation.revision + 1, settledAt: Date.now() });
  announceInvitation(messenger, conference, session, person);
}

/** Lets one device in. From now on its record holds a key to the room. */
export function enterConference(
  messenger: Messenger,
  conference: StoredConference,
  session: ConferenceSession,
  caller: Caller,
  media: EntryMedia,
): void {
  const { user, deviceId, sessionId } = caller;
  const person = personIn(session, user);
  const now = Date.now();
  const joined = joinedEndpoint(session, caller);
  if (joined) Object.assign(joined, media);
  else {
    messenger.happenings.emit("deviceEnters", caller);
    const played = sessionId ? undefined : { sharesScreen: false };
    session.endpoints.set(identityOf(caller), { user, deviceId, joinedAt: now, seenAt: now, ...media, played });
  }
  person.firstJoinedAt ??= now;
  if (person.joinedAt === undefined || person.leftAt !== undefined) {
    Object.assign(person, { joinedAt: now, leftAt: undefined });
  }
  settleInvitation(messenger, conference, session, person, "answered");
  if (conference.autoStartRecording && !session.recording) startRecording(messenger, conference, session);
  followPresence(messenger, conference, session, user);
}

export function leaveConference(
  messenger: Messenger,
  conference: StoredConference,
  session: ConferenceSession,
  endpoint: Endpoint,
): void {
  disconnect(messenger, session, endpoint);
  followPresence(messenger, conference, session, endpoint.user);
  messenger.happenings.emit("conferenceLeft", conference, endpoint.user);
  endWhenEmpty(messenger, conference, session);
}

/** A meeting that somebody came to is over when nobody is left, even while others are still being called. */
export function endWhenEmpty(messenger: Messenger, conference: StoredConference, session: ConferenceSession): void {
  const wasEntered = session.people.values().some(({ firstJoinedAt }) => firstJoinedAt !== undefined);
  if (session.endedAt === undefined && wasEntered && hasNobody(session)) {
    endConference(messenger, conference);
  }
}

export function endConference(messenger: Messenger, conference: StoredConference): void {
  const session = runningSession(conference);
  if (!session) return;
  const present = joinedEndpoints(session);
  stopRecording(messenger, conference, session);
  for (const endpoint of present) disconnect(messenger, session, endpoint);
  for (const person of session.people.values()) {
    settleInvitation(messenger, conference, session, person, "cancelled");
  }
  session.endedAt = Date.now();
  castPlayedParts(messenger, session);
  messenger.happenings.emit("conferenceEnded", conference, session);
  announceConference(messenger, conference, "conference.ended");
  for (const { user } of present) followCallActivity(messenger, user);
}

/** Its chat and its history stay. */
export function cancelConference(messenger: Messenger, conference: StoredConference): void {
  endConference(messenger, conference);
  conference.cancelledAt = Date.now();
  announceConference(messenger, conference, "conference.ended");
}

export function personIn(session: ConferenceSession, user: User): SessionPerson {
  const person = session.people.get(user.id) ?? { user };
  session.people.set(user.id, person);
  return person;
}

function disconnect(messenger: Messenger, session: ConferenceSession, endpoint: Endpoint): void {
  endpoint.leftAt = Date.now();
  evictSoon(messenger, session, endpoint);
  if (!isConnected(session, endpoint.user)) personIn(session, endpoint.user).leftAt = endpoint.leftAt;
}

function followPresence(
  messenger: Messenger,
  conference: StoredConference,
  session: ConferenceSession,
  user: User,
): void {
  castPlayedParts(messenger, session);
  announceConference(messenger, conference);
  announceAttendance(messenger, conference, session);
  followCallActivity(messenger, user);
}
