import type { AppRuntime } from "../../../runtime/runtime.ts";
import type { ConferenceHandlers } from "./conferenceHandlers.ts";
import { createConferencePages } from "./conferencePages.ts";
import { createEntryHandlers } from "./entering.ts";
import { createExitHandlers } from "./leaving.ts";

export function createConferenceHandlers(app: AppRuntime): ConferenceHandlers {
  return { ...createConferencePages(app), ...createEntryHandlers(app), ...createExitHandlers(app) };
}
