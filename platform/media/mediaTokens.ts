import { createHmac, timingSafeEqual } from "node:crypto";

/** What a media server and whoever hands out its rooms have agreed on. */
export interface MediaCredentials {
  key: string;
  secret: string;
}

/** A permission that is not named is given. */
export interface MediaPermissions {
  canPublish?: boolean;
  canSubscribe?: boolean;
  canPublishData?: boolean;
}

export interface MediaGrant extends MediaPermissions {
  room?: string;
  roomJoin?: boolean;
  /** To put someone out of that room. */
  roomAdmin?: boolean;
}

export interface MediaClaims {
  /** The identity in the room. */
  sub?: string;
  name?: string;
  metadata?: string;
  video?: MediaGrant;
  /** In seconds. */
  iat?: number;
  nbf?: number;
  exp: number;
}

const HEADER = encode({ alg: "HS256", typ: "JWT" });

export function signMediaToken({ key, secret }: MediaCredentials, claims: MediaClaims): string {
  const signed = `${HEADER}.${encode({ iss: key, ...claims })}`;
  return `${signed}.${signature(secret, signed)}`;
}

/** The claims of a token that is genuine and in its time. */
export function readMediaToken({ key, secret }: MediaCredentials, token: string): MediaClaims | undefined {
  const [header, body = "", given = ""] = token.split(".");
  const [actual, expected] = [Buffer.from(given), Buffer.from(signature(secret, `${header}.${body}`))];
  if (actual.length !== expected.length || !timingSafeEqual(actual, expected)) return undefined;
  const claims = JSON.parse(Buffer.from(body, "base64url").toString()) as MediaClaims & { iss?: string };
  const now = Date.now() / 1000;
  return claims.iss === key && (claims.nbf ?? 0) <= now && now < claims.exp ? claims : undefined;
}

function encode(value: object): string {
  return Buffer.from(JSON.stringify(value)).toString("base64url");
}

function signature(secret: string, text: string): string {
  return createHmac("sha256", secret).update(text).digest("base64url");
}
