import { isRecord } from "../../../shared/untrusted.ts";

/** What a token says of itself. Only the server checks the signature. */
export interface TokenClaims {
  sub?: string;
  session_id?: string;
  /** Seconds since the epoch. */
  exp?: number;
}

/** Empty for a token that cannot be read. */
export function readTokenClaims(token: string): TokenClaims {
  const parts = token.split(".");
  const payload = parts.length === 3 ? decodePayload(parts[1] ?? "") : undefined;
  if (!isRecord(payload)) return {};
  return {
    sub: nonBlank(payload.sub),
    session_id: nonBlank(payload.session_id),
    exp: typeof payload.exp === "number" ? payload.exp : undefined,
  };
}

/** Milliseconds since the epoch. */
export function accessTokenExpiry(token: string): number | undefined {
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
  const held = readTokenClaims(session.accessToken);
  const offered = readTokenClaims(token);
  const sameUser = held.sub === session.user.id && offered.sub === session.user.id;
  return sameUser && held.session_id !== undefined && held.session_id === offered.session_id;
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

export function belongToDifferentUsers(firstToken: string, secondToken: string): boolean {
  const first = readTokenClaims(firstToken).sub;
  const second = readTokenClaims(secondToken).sub;
  return first !== undefined && second !== undefined && first !== second;
}

function decodePayload(base64url: string): unknown {
  try {
    const binary = atob(base64url.replaceAll("-", "+").replaceAll("_", "/"));
    return JSON.parse(new TextDecoder().decode(Uint8Array.from(binary, (char) => char.charCodeAt(0))));
  } catch {
    return undefined;
  }
}

function nonBlank(value: unknown): string | undefined {
  return typeof value === "string" && value.trim() ? value : undefined;
}
