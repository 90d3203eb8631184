import { apiGetChatConference } from "../../../core/endpoints/conferences.ts";
import { hasErrorStatus } from "../../../core/requests/ApiRequestError.ts";
import { afterPaint } from "../../../runtime/afterPaint.ts";
import type { AppRuntime } from "../../../runtime/runtime.ts";
import { currentLogin } from "../../../session/login.ts";

/** The list may leave out the conference of a chat that this user has had no part in. Never fails. */
export async function lookUpChatConference(app: AppRuntime, chatId: string): Promise<void> {
  await afterPaint();
  const login = currentLogin(app);
  if (!login) return;
  try {
    const { conference } = await apiGetChatConference(login.accessToken, chatId);
    const { applyConferenceSnapshot } = await import("./conferenceIntake.ts");
    if (login.isCurrent()) applyConferenceSnapshot(app, conference);
  } catch (error) {
    if (!hasErrorStatus(error, 404)) console.warn("[conferences] that of the chat is not known", error);
  }
}
