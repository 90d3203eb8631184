import { isRecord } from "./untrusted.ts";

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

/** Tokens rotate. These two name the same user and the same sign-in. */
export function isSameLogin(first: string, second: string): boolean {
  const [held, offered] = [readTokenClaims(first), readTokenClaims(second)];
  const isNamed = held.sub !== undefined && held.session_id !== undefined;
  return isNamed && held.sub === offered.sub && held.session_id === offered.session_id;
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
