import type { JsonRecord } from "../../records/json.ts";
import type { RealtimeEvent } from "../../records/realtimeEvent.ts";

/** A payload that lacks one of the named texts is an error, which the dispatcher answers with a full refresh. */
export function payloadOf<Payload>(event: RealtimeEvent, ...required: (keyof Payload & string)[]): Payload {
  const payload: JsonRecord = event.payload ?? {};
  const missing = required.find((name) => typeof payload[name] !== "string");
  if (missing) throw new Error(`The payload of ${event.type} has no ${missing}`);
  return payload as Payload;
}

export function conversationIdOf(event: RealtimeEvent): string {
  return event.conversation_id || payloadOf<{ conversation_id: string }>(event, "conversation_id").conversation_id;
}
