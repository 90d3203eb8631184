import { calls } from "../../calls/state/callState.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import type { HistoryItem } from "./callHistoryRules.ts";

const NO_CHAT_TEXT = "Чат этого звонка недоступен";

export function openHistoryItem(app: AppRuntime, { target }: HistoryItem): void {
  if ("callId" in target) return openCallOriginChat(app, target.callId);
  if ("sessionId" in target) return void app.do.conferences.openConferenceSession(target.sessionId);
  app.do.navigation.openDetailsPanel({ type: "conference-occurrence", occurrenceId: target.occurrenceId });
}

/** The calls stay in the sidebar, so that the user can go on to the next one. */
export function openCallChat(app: AppRuntime, conversationId: string | undefined): void {
  if (!conversationId) return app.do.status.setErrorText(NO_CHAT_TEXT);
  app.do.opening.openChatOrDiscussion({ conversationId });
}

function openCallOriginChat(app: AppRuntime, callId: string): void {
  const { callHistory } = app.slice(calls).get();
  openCallChat(app, callHistory.find(({ call_id }) => call_id === callId)?.origin_conversation_id);
}
