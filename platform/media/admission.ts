import type { Entrant } from "./forwarder/Member.ts";
import { type MediaCredentials, readMediaToken } from "./mediaTokens.ts";

/** Whoever was put out of a room needs a newer token to come back. Times are in seconds, as in a token. */
export class Removals {
  readonly #times = new Map<string, number>();

  add(room: string, identity: string, time: number): void {
    this.#times.set(JSON.stringify([room, identity]), time);
  }

  revokes(room: string, identity: string, issuedAt: number): boolean {
    return issuedAt < (this.#times.get(JSON.stringify([room, identity])) ?? 0);
  }
}

/** Who a token lets into which room, if anyone. */
export function entrantOf(credentials: MediaCredentials, token: string, removals: Removals): Entrant | undefined {
  const { sub: identity, name = "", metadata = "", video = {}, iat = 0 } = readMediaToken(credentials, token) ?? {};
  const { room, roomJoin, canPublish = true, canSubscribe = true, canPublishData = canPublish } = video;
  if (!identity || !room || !roomJoin || removals.revokes(room, identity, iat)) return undefined;
  return { room, identity, name, metadata, permissions: { canPublish, canSubscribe, canPublishData } };
}

export function administers(credentials: MediaCredentials, token: string, room: string): boolean {
  const grant = readMediaToken(credentials, token)?.video;
  return grant?.roomAdmin === true && grant.room === room;
}
