import type { ServerResponse } from "node:http";
import { Reply } from "./replies.ts";

/** Stays open and sends each value as an event, until either side ends it. */
export class EventStreamReply extends Reply {
  readonly #follow: (send: (value: object) => void, end: () => void) => () => void;

  /** `follow` returns what unsubscribes it. */
  constructor(follow: (send: (value: object) => void, end: () => void) => () => void) {
    super(200, { "Content-Type": "text/event-stream; charset=utf-8" });
    this.#follow = follow;
  }

  override send(response: ServerResponse): void {
    response.writeHead(this.status, { "Cache-Control": "no-store", ...this.headers });
    response.flushHeaders();
    const unfollow = this.#follow(
      (value) => response.write(`data: ${JSON.stringify(value)}\n\n`),
      () => response.end(),
    );
    response.on("close", unfollow);
  }
}
