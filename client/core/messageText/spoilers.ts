import { asList, asRecord, isInteger } from "../../../shared/untrusted.ts";
import type { Message } from "../../records/message.ts";

/** The body for places that cannot fold a bot's spoilers: previews, notifications, search hits. */
export function bodyWithoutSpoilers({ body, parts }: Partial<Pick<Message, "body" | "parts">>): string {
  let text = body ?? "";
  for (const { type, offset, length } of (parts ?? []).flatMap(({ data }) => asList(data?.entities)).map(asRecord)) {
    if (type !== "spoiler" || !isInteger(offset) || !isInteger(length) || offset < 0 || length < 0) continue;
    text = text.slice(0, offset).padEnd(Math.min(offset + length, text.length), "•") + text.slice(offset + length);
  }
  return text;
}
