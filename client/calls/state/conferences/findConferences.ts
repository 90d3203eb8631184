import { apiListConferences } from "../../../core/endpoints/conferences.ts";
import type { AppRuntime } from "../../../runtime/runtime.ts";
import type { Conference } from "../../../records/conference.ts";
import { currentLogin } from "../../../session/login.ts";
import { conferences } from "../conferenceState.ts";

/**
 * What keeps the list loads only with a meeting that matters before anybody asks, which most starts don't have. The
 * others concern nobody but the section for calls, which reads for itself. Never fails.
 */
export async function findConferences(app: AppRuntime): Promise<void> {
  const { list } = app.slice(conferences).get();
  if (list.length > 0) return (await import("./refreshConferencesThrottled.ts")).refreshConferencesThrottled(app);
  const login = currentLogin(app);
  if (!login) return;
  const reply = await apiListConferences(login.accessToken).catch(() => null);
  if (!reply?.conferences?.some(matters)) return;
  const { takeConferenceList } = await import("./conferenceList.ts");
  // A first one may have come as an event meanwhile.
  if (login.isCurrent() && app.slice(conferences).get().list === list) takeConferenceList(app, reply);
}

/** It is on, or its chat tells what becomes of the recording. */
function matters({ status, recording }: Conference): boolean {
  const awaitsTranscript = recording?.chat_message_id && !recording.transcript_message_id;
  return status === "ongoing" || status === "ending" || Boolean(awaitsTranscript);
}
