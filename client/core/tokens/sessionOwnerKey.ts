import { readTokenClaims } from "../../../shared/tokenClaims.ts";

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
