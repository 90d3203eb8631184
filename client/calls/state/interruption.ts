import { apiLeaveCall } from "../../core/endpoints/calls.ts";
import { apiLeaveConference } from "../../core/endpoints/conferences.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import type { Login } from "../../session/login.ts";
import { localCallMedia } from "./callIntake.ts";
import { callView, closeCallPanel } from "./callView.ts";

/** A device is in one call at a time. The server may have seen to that already, so a refusal is no news for the user. */
export function leaveInterruptedSession(app: AppRuntime, { accessToken }: Login): void {
  const { interrupted } = app.slice(callView).get();
  if (!interrupted) return;
  const { sessionType, sessionId } = interrupted;
  closeCallPanel(app, sessionId);
  app.resource(localCallMedia).delete(sessionId);
  const leave = sessionType === "call" ? apiLeaveCall : apiLeaveConference;
  leave(accessToken, sessionId).catch((error: unknown) =>
    console.warn("[call] the interrupted call was not left", error),
  );
}
