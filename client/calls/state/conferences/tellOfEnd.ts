import { statusLine } from "../../../frame/status/statusLine.ts";
import type { Conference } from "../../../records/conference.ts";
import type { AppRuntime } from "../../../runtime/runtime.ts";
import { conferenceTitle } from "../callTexts.ts";

/** The record of a meeting and the news of its plan may both tell of its end, and it is said once. */
export function tellOfEnd(app: AppRuntime, conference: Pick<Conference, "title" | "status">): void {
  const end = conference.status === "cancelled" ? "отменена" : "завершена";
  const text = `Встреча «${conferenceTitle(conference)}» ${end}`;
  if (app.slice(statusLine).get().notice?.text !== text) app.do.status.setNotice(text);
}
