import { Refusal } from "../../http/replies.ts";
import type { RequestBody } from "../../http/requestBody.ts";
import type { Messenger } from "../../messenger.ts";

const UUID = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i;
const MAX_EVENTS = 20;

/** What clients report about their calls is checked and not kept: nobody here would read it. */
export function callReports(messenger: Messenger): void {
  messenger.route("POST /v1/call-diagnostics", ({ body }) => {
    const hasIds = UUID.test(body.text("call_id")) && UUID.test(body.text("diagnostic_session_id"));
    return accept(body, hasIds && [1, 2].includes(body.number("version")));
  });

  messenger.route("POST /v1/call-quality-events", ({ body }) => accept(body, body.number("version") === 1));
}

function accept(body: RequestBody, hasSoundHeader: boolean) {
  const events = body.records("events");
  const areNamed = events.every((event) => event.text("event_type") && event.has("sequence"));
  if (!hasSoundHeader || !areNamed || events.length === 0 || events.length > MAX_EVENTS) {
    throw new Refusal(400, "invalid_report", "Сервер не смог разобрать отчёт о звонке.");
  }
  return { accepted: events.length };
}
