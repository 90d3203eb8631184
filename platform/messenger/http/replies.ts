/*
 * Holds the answers that routes give and writes them to the response. A failure is thrown as a
 * `Refusal` and becomes an ordinary JSON reply through the same helper that wraps plain results.
 */
import type { ServerResponse } from "node:http";

/** An answer that is not plain JSON with status 200. */
export class Reply {
  readonly status: number;
  readonly headers: Record<string, string>;
  readonly content: string | Uint8Array;

  constructor(status: number, headers: Record<string, string> = {}, content: string | Uint8Array = "") {
    this.status = status;
    this.headers = headers;
    this.content = content;
  }

  send(response: ServerResponse): void {
    // The reply's own headers come last and so override these defaults, provided the name is spelt
    // the same. The length is counted in bytes: a Cyrillic letter is one character but two bytes.
    response.writeHead(this.status, {
      "Cache-Control": "no-store",
      "X-Content-Type-Options": "nosniff",
      "Content-Length": Buffer.byteLength(this.content),
      ...this.headers,
    });
    response.end(this.content);
  }
}

interface RefusalDetails {
  retry_after_seconds?: number;
  available_channels?: string[];
}

/** Thrown by a route to fail its request. The message is shown to the user. */
export class Refusal extends Error {
  readonly status: number;
  readonly code: string;
  readonly details: RefusalDetails;

  constructor(status: number, code: string, message: string, details: RefusalDetails = {}) {
    super(message);
    this.name = "Refusal";
    this.status = status;
    this.code = code;
    this.details = details;
  }

  toReply(): Reply {
    const reply = jsonReply({ code: this.code, message: this.message, ...this.details }, this.status);
    const wait = this.details.retry_after_seconds;
    if (wait !== undefined) reply.headers["Retry-After"] = String(wait);
    return reply;
  }
}

export function jsonReply(value: unknown, status = 200): Reply {
  // A handler that returns nothing is answered with `{}`, so the client can always parse the body.
  return new Reply(status, { "Content-Type": "application/json; charset=utf-8" }, JSON.stringify(value ?? {}));
}
