import type { Entrant } from "./forwarder/Member.ts";
import { type MediaCredentials, readMediaToken } from "./mediaTokens.ts";

/** Who a token lets into which room, if anyone. */
export function entrantOf(credentials: MediaCredentials, token: string): Entrant | undefined {
  const { sub: identity, name = "", metadata = "", video = {} } = readMediaToken(credentials, token) ?? {};
  const { room, roomJoin, canPublish = true, canSubscribe = true, canPublishData = canPublish } = video;
  if (!identity || !room || !roomJoin) return undefined;
  return { room, identity, name, metadata, permissions: { canPublish, canSubscribe, canPublishData } };
}

export function administers(credentials: MediaCredentials, token: string, room: string): boolean {
  const grant = readMediaToken(credentials, token)?.video;
  return grant?.roomAdmin === true && grant.room === room;
}
