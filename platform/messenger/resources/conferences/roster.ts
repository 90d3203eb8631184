/*
 * Builds the searchable, paged list of people who are in a meeting or could be called to it. Chat
 * members and people of the session are merged into one entry per user, then filtered by name, cut
 * to the page and turned into client records. Each record carries a status and what the viewer may
 * do, both worked out at the time of the request from the session's endpoints and invitations.
 */
import type { RosterParticipant, RosterSnapshot, RosterStatus } from "../../../../client/records/conferenceSession.ts";
import { displayName, personRecord } from "../../accounts/users.ts";
import { canAddMembers, findSeat } from "../../chats/membership.ts";
import type { Messenger } from "../../messenger.ts";
import type { User } from "../../organisation.ts";
import { searchForm } from "../../searchForm.ts";
import { timeText } from "../../timeText.ts";
import { joinedEndpoints } from "../calls/storedCall.ts";
import { canAdmit } from "./conferenceRights.ts";
import {
  chatOf,
  type ConferenceSession,
  invitedPeople,
  isConnected,
  type SessionPerson,
  type StoredConference,
} from "./storedConference.ts";

/** Nobody is called again at once who has just not answered. */
const RING_PAUSE_MS = 30_000;

interface RosterPage {
  offset: number;
  limit: number;
  text: string;
}

/** Everybody who could be in the meeting, with what the reader may do to bring them there. */
export function rosterPage(
  messenger: Messenger,
  conference: StoredConference,
  session: ConferenceSession,
  viewer: User,
  { offset, limit, text }: RosterPage,
): RosterSnapshot {
  const wanted = searchForm(text);
  const found = expectedPeople(messenger, conference, session).filter(({ user }) =>
    searchForm(displayName(user)).includes(wanted),
  );
  // With 45 people found and a limit of 20, offset 20 gives `end` 40 and `next_offset` 40; offset
  // 40 gives 60, past the end, so there is no next page.
  const end = offset + limit;
  // Adding people and calling them are separate rights: this one depends on the viewer's seat in
  // the chat, while the ring and cancel buttons follow `canAdmit`.
  const canAdd = mayAddPeople(messenger, conference, viewer);
  return {
    participants: found
      .slice(offset, end)
      .map((person) => rosterEntry(session, person, canAdmit(messenger, conference, viewer))),
    next_offset: end < found.length ? end : undefined,
    can_add: canAdd,
    add_disabled_reason: canAdd ? undefined : "Добавлять людей в этот чат могут его администраторы",
    connected_count: new Set(joinedEndpoints(session).map(({ user }) => user)).size,
  };
}

/**
 * Needs a seat in the conference's own chat; a public chat says no even to those who hold one.
 */
export function mayAddPeople({ organisation }: Messenger, { chatId = "" }: StoredConference, user: User): boolean {
  const seat = findSeat(organisation, chatId, user.id);
  return Boolean(seat && !seat.conversation.isPublic && canAddMembers(organisation, seat));
}

/** When this person may be called again, if that is still to come. */
export function ringPauseEnd({ invitation }: SessionPerson): number | undefined {
  // Without `settledAt` the end falls in 1970, so no pause holds. Settled at 12:00:00, an
  // unanswered call gives 12:00:30 until that moment, then `undefined`.
  const { state, settledAt = 0 } = invitation ?? {};
  const end = settledAt + RING_PAUSE_MS;
  return (state === "unanswered" || state === "declined") && end > Date.now() ? end : undefined;
}

function expectedPeople(
  messenger: Messenger,
  conference: StoredConference,
  session: ConferenceSession,
): SessionPerson[] {
  const chat = chatOf(messenger, conference);
  // Filters chat members only. Somebody virtual or suspended who is among the invited people is
  // still added below.
  const members = [...(chat?.members.values() ?? [])].filter(({ user }) => !user.isVirtual && !user.suspended);
  const people = new Map(members.map(({ user }): [string, SessionPerson] => [user.id, { user }]));
  // Replaces the bare member entry, so invitation and join times are not lost. A `Map` keeps the
  // place of an existing key: members stay in chat order and people from outside the chat follow.
  for (const person of invitedPeople(session)) people.set(person.user.id, person);
  return [...people.values()];
}

function rosterEntry(session: ConferenceSession, person: SessionPerson, mayCall: boolean): RosterParticipant {
  const { user_id, display_name, avatar_url } = personRecord(person.user);
  const { invitation } = person;
  const status = rosterStatus(session, person);
  const pauseEnd = ringPauseEnd(person);
  // Covers those who never came, left, declined or did not answer; of these, the last two may
  // still be within the pause.
  const isAway = status !== "connected" && status !== "ringing";
  return {
    user_id,
    display_name,
    avatar_url,
    status,
    invitation_generation: invitation?.generation ?? 0,
    revision: invitation?.revision ?? 0,
    can_ring: mayCall && isAway && pauseEnd === undefined,
    can_cancel: mayCall && status === "ringing",
    disabled_reason: isAway && pauseEnd ? "Повторный вызов будет доступен позже" : undefined,
    retry_at: timeText(pauseEnd),
    deadline: status === "ringing" ? timeText(invitation?.deadline) : undefined,
  };
}

/**
 * The order decides: a connection outweighs whatever the invitation says. An answered invitation
 * tells nothing about now, so `firstJoinedAt` settles whether the person has left or was never
 * there.
 */
function rosterStatus(session: ConferenceSession, { user, invitation, firstJoinedAt }: SessionPerson): RosterStatus {
  if (isConnected(session, user)) return "connected";
  if (invitation && invitation.state !== "answered") return invitation.state;
  return firstJoinedAt === undefined ? "absent" : "departed";
}
