import { base64UrlEncode } from "../base64url.ts";
import { WATCHDOG_MS } from "./packets.ts";

/** The challenges that the controlled computer has given out. An input is as old as the challenge that it carries. */
export class FreshnessWindow {
  readonly #issuedAt = new Map<unknown, number>();
  readonly #now: () => number;

  constructor(now: () => number) {
    this.#now = now;
  }

  issue(): string {
    const challenge = base64UrlEncode(crypto.getRandomValues(new Uint8Array(16)));
    this.#issuedAt.set(challenge, this.#now());
    for (const known of this.#issuedAt.keys()) if (!this.accepts(known)) this.#issuedAt.delete(known);
    return challenge;
  }

  accepts(challenge: unknown): boolean {
    return this.#now() - (this.#issuedAt.get(challenge) ?? -Infinity) < WATCHDOG_MS;
  }

  clear(): void {
    this.#issuedAt.clear();
  }
}
