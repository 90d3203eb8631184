import { createHmac, timingSafeEqual } from "node:crypto";

export interface TokenClaims {
  sub: string;
  session_id: string;
  /** Seconds since the epoch. */
  exp: number;
  /** Counts the access tokens of a session, so no two are alike. */
  serial: number;
}

const HEADER = encode({ alg: "HS256", typ: "JWT" });

export function signAccessToken(key: string, claims: TokenClaims): string {
  const payload = encode(claims);
  return `${HEADER}.${payload}.${signature(key, payload)}`;
}

/** The claims of a token signed with this key, expired or not. */
export function readAccessToken(key: string, token: string): TokenClaims | undefined {
  const payload = token.split(".")[1] ?? "";
  const given = Buffer.from(token);
  const genuine = Buffer.from(`${HEADER}.${payload}.${signature(key, payload)}`);
  if (given.length !== genuine.length || !timingSafeEqual(given, genuine)) return undefined;
  return JSON.parse(Buffer.from(payload, "base64url").toString()) as TokenClaims;
}

function signature(key: string, payload: string): string {
  return createHmac("sha256", key).update(`${HEADER}.${payload}`).digest("base64url");
}

function encode(value: object): string {
  return Buffer.from(JSON.stringify(value)).toString("base64url");
}
