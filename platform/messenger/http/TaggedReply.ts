/*
 * Sends JSON under a tag made from a hash of its text, and answers 304 without a body when the
 * request names that tag.
 */
import { hash } from "node:crypto";
import type { ServerResponse } from "node:http";
import { jsonReply, Reply } from "./replies.ts";

/** JSON that a client which holds the same is not sent again. */
export class TaggedReply extends Reply {
  readonly #tag: string;

  constructor(value: object) {
    const { headers, content } = jsonReply(value);
    const tag = `"${hash("sha256", content).slice(0, 20)}"`;
    // Replaces the default `no-store`, under which a client would keep no copy to ask about.
    super(200, { ...headers, ETag: tag, "Cache-Control": "private, no-cache" }, content);
    this.#tag = tag;
  }

  override send(response: ServerResponse): void {
    if (response.req.headers["if-none-match"] !== this.#tag) return super.send(response);
    new Reply(304, { ETag: this.#tag, "Cache-Control": "private, no-cache" }).send(response);
  }
}
