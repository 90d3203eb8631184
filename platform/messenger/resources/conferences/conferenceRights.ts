import type { ConferenceJoinState } from "../../../../client/records/conference.ts";
import { Refusal } from "../../http/replies.ts";
import type { SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import type { User } from "../../organisation.ts";
import { belongsTo, chatOf, runningSession, storedConferences, type StoredConference } from "./storedConference.ts";

/** To an outsider a conference does not exist, unless a link led there or a request to come in is known. */
export function conferenceFor(messenger: Messenger, { user, param, query, body }: SignedRequest): StoredConference {
  const conference = storedConferences(messenger).get(param("id"));
  const token = body.text("join_link_token") || query.get("join_link_token");
  if (conference && (joinStateOf(messenger, conference, user) || token === conference.joinLinkToken)) return conference;
  throw new Refusal(404, "conference_not_found", "Конференция не найдена.");
}

export function joinStateOf(
  messenger: Messenger,
  conference: StoredConference,
  user: User,
): ConferenceJoinState | undefined {
  if (belongsTo(messenger, conference, user)) return "approved";
  const admission = runningSession(conference)?.people.get(user.id)?.admission;
  // Whoever was let in belongs to the chat, until somebody takes them out of it.
  return admission === "approved" ? undefined : admission;
}

/** The organiser, and those who manage the chat or the space. */
export function canManageConference(messenger: Messenger, conference: StoredConference, user: User): boolean {
  const roles = [
    chatOf(messenger, conference)?.members.get(user.id)?.role,
    messenger.organisation.spaces.get(conference.spaceId ?? "")?.roles.get(user.id),
  ];
  const isOrganiser = conference.creator === user && !conference.reusable;
  return isOrganiser || roles.some((role) => role === "owner" || role === "admin");
}

export function canEndConference(messenger: Messenger, conference: StoredConference, user: User): boolean {
  return runningSession(conference)?.startedBy === user || canManageConference(messenger, conference, user);
}

/** Meeting rooms belong to the space, and so do those who bring them in. */
export function canManageRooms(messenger: Messenger, conference: StoredConference, user: User): boolean {
  const isOfSpace = Boolean(conference.spaceId) && !isExternal(messenger, conference, user);
  return isOfSpace && canEndConference(messenger, conference, user);
}

/** Any participant opens the door, but no guest does it for another. */
export function canAdmit(messenger: Messenger, conference: StoredConference, user: User): boolean {
  return belongsTo(messenger, conference, user) && !isExternal(messenger, conference, user);
}

/** In a channel only its managers call everybody together. */
export function canStartConference(messenger: Messenger, conference: StoredConference, user: User): boolean {
  if (canManageConference(messenger, conference, user)) return true;
  return (
    conference.reusable && chatOf(messenger, conference)?.type === "group" && belongsTo(messenger, conference, user)
  );
}

export function isExternal({ organisation }: Messenger, { spaceId }: StoredConference, user: User): boolean {
  return Boolean(spaceId) && !organisation.spaces.get(spaceId ?? "")?.roles.has(user.id);
}
