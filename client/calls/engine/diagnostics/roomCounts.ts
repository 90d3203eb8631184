/*
 * Counts the people in a room by the user id that begins each identity, and the remote videos
 * being received.
 */
import type { Room } from "livekit-client";

/**
 * The id must end the identity or be followed by a colon. Identities of another form are not
 * counted.
 */
const USER_ID = /^[\da-f]{8}-[\da-f-]{27}(?=:|$)/i;

/** People, not connections: a second device, the compact window and a recorder add nobody. */
export function countParticipants({ localParticipant, remoteParticipants }: Room): number | undefined {
  const users = [localParticipant, ...remoteParticipants.values()]
    .filter(({ identity }) => !identity.endsWith(":desktop-mini"))
    .flatMap(({ identity }) => USER_ID.exec(identity)?.[0] ?? []);
  return new Set(users).size || undefined;
}

export function countVideoSubscriptions({ remoteParticipants }: Room): number {
  return [...remoteParticipants.values()]
    .flatMap(({ videoTrackPublications }) => [...videoTrackPublications.values()])
    .filter(({ isSubscribed, isEnabled }) => isSubscribed && isEnabled).length;
}
