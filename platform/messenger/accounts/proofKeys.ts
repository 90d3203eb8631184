import { hash } from "node:crypto";
import { Refusal } from "../http/replies.ts";

// A device first shows the digest of a secret, and later proves with the secret that it is still the same device.

export function checkedChallenge(challenge: string): string {
  if (!/^[\w-]{43}$/.test(challenge)) throw new Refusal(400, "invalid_challenge", "Начните вход заново.");
  return challenge;
}

export function provesChallenge(verifier: string, challenge: string | undefined): boolean {
  return hash("sha256", verifier, "base64url") === challenge;
}
