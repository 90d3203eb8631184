import { isSameLogin, readTokenClaims } from "../../../shared/tokenClaims.ts";

/** Milliseconds since the epoch. */
export function readTokenExpiry(token: string): number | undefined {
  const { exp } = readTokenClaims(token);
  return exp === undefined ? undefined : exp * 1000;
}

/** Tokens rotate, so one belongs to a session when it is the session's own or names the same user and session. */
export function isSameSession(
  session: { accessToken: string; user: { id: string } } | null | undefined,
  token: string | null | undefined,
): boolean {
  if (!session?.accessToken || !token) return false;
  if (session.accessToken === token) return true;
  return readTokenClaims(token).sub === session.user.id && isSameLogin(session.accessToken, token);
}

export function belongToDifferentUsers(firstToken: string, secondToken: string): boolean {
  const first = readTokenClaims(firstToken).sub;
  const second = readTokenClaims(secondToken).sub;
  return first !== undefined && second !== undefined && first !== second;
}

/** Tells one login from another within `scope`. A renewed token of the same login gives the same key. */
export function sessionOwnerKey(
  { accessToken, user }: { accessToken: string; user: { id: string } },
  scope: string,
): string {
  if (!accessToken) return "";
  const { sub, session_id } = readTokenClaims(accessToken);
  const marker = sub === user.id && session_id ? { session: session_id } : { token: accessToken };
  return JSON.stringify([scope, "", user.id, marker]);
}
