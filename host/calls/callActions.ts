import type { WebContents } from "electron";
import type { CallActionRequest } from "../../shared/desktop/callPresence.ts";
import { asRecord } from "../../shared/untrusted.ts";
import { deliverRendererEvent } from "../bridge/events.ts";
import type { HostState } from "../hostState.ts";
import { showMainWindow } from "../windows/showMainWindow.ts";
import { showsPage } from "../windows/windowState.ts";

/** The call lives in the main window's page, so every action goes there. */
export function dispatchCallAction(host: HostState, request: CallActionRequest): void {
  const payload = withCallId(request);
  const { action = "", sessionType = "", sessionId = "", callId } = payload;
  host.log.info("[desktop-qa] main dispatch call action", { action, sessionType, sessionId, callId });
  if (action === "open-main-window" || action === "return-to-call") showMainWindow(host);
  deliverRendererEvent(host, "tray-action", payload, "main");
}

export function dispatchCallActionFromPage(host: HostState, page: WebContents, value: unknown): void {
  // The host only passes the request on; the client ignores what it does not know.
  const request = asRecord(value) as unknown as CallActionRequest;
  if (request.action === "hangup" && showsPage(host.miniWindow, page)) showMainWindow(host);
  dispatchCallAction(host, request);
}

export function resumeCall(host: HostState): void {
  showMainWindow(host);
  if (!host.lastKnownCallPresence) return;
  const { sessionId, sessionType } = host.lastKnownCallPresence;
  deliverRendererEvent(host, "tray-action", withCallId({ action: "resume-call", sessionId, sessionType }));
}

function withCallId(request: CallActionRequest): CallActionRequest {
  return { ...request, callId: request.sessionType === "call" ? (request.sessionId ?? "") : "" };
}
