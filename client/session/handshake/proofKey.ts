import { base64UrlEncode } from "../../../shared/base64url.ts";

/** The verifier stays on this device; the server is first given only its challenge (PKCE, method S256). */
export interface ProofKey {
  verifier: string;
  challenge: string;
}

/** Null outside a secure context, where a page has no digests. */
export async function createProofKey(): Promise<ProofKey | null> {
  if (!globalThis.crypto?.subtle) return null;
  const verifier = base64UrlEncode(crypto.getRandomValues(new Uint8Array(32)));
  const digest = await crypto.subtle.digest("SHA-256", new TextEncoder().encode(verifier));
  return { verifier, challenge: base64UrlEncode(new Uint8Array(digest)) };
}

/** 32 bytes in base64url: the form of verifiers, challenges and one-time references. */
export function isHandshakeSecret(value: unknown): value is string {
  return typeof value === "string" && /^[\w-]{43}$/.test(value);
}
