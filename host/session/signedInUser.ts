import type { Outcome } from "../../shared/desktop/bridge.ts";
import { isSameLogin } from "../../shared/tokenClaims.ts";
import { messageOf, trimmedText } from "../../shared/untrusted.ts";
import { holdsPersonalSession, type Sender, trustedAccountSender, trustedMainSender } from "../bridge/senderTrust.ts";
import { deliverCallPresence, setCallPresence } from "../calls/callPresence.ts";
import { syncMiniWindowVisibility } from "../calls/miniWindow.ts";
import { closeScreenPickers } from "../capture/picker/pickerWindow.ts";
import { forgetScreenSources, forgetSharedScreen } from "../capture/shareRecovery.ts";
import type { HostState } from "../hostState.ts";
import { closeAllNotifications } from "../notifications/notifications.ts";
import { clearPageCaches } from "../pages/pageSessions.ts";
import { refreshTray } from "../tray/tray.ts";
import { discardVideoPlayer } from "../windows/videoPlayer.ts";

type SessionReply = { value: unknown } | { ok: true } | { error: string };

export function handleSessionRequest(host: HostState, event: Sender, operation: unknown, value: unknown): SessionReply {
  try {
    if (!holdsPersonalSession(host) || !trustedMainSender(host, event)) return { error: "Untrusted session request" };
    if (operation === "read") return { value: host.sessionStore.read() };
    if (operation !== "write") return { error: "Unknown session operation" };
    host.sessionStore.write(value);
    return { ok: true };
  } catch (error) {
    return { error: messageOf(error) };
  }
}

/** The empty token signs out. */
export function setAuthToken(host: HostState, event: Sender, value: unknown): Outcome {
  if (!trustedAccountSender(host, event)) return { ok: false };
  const token = trimmedText(value);
  if (token !== host.desktopAuthToken && !isSameLogin(token, host.desktopAuthToken))
    void host.remoteControlHost?.stop("auth_changed");
  if (!token) clearPageCaches(host);
  host.desktopAuthToken = token;
  host.desktopLifecycleReporter?.setAuthToken(token);
  if (!token) forgetUser(host);
  return { ok: true };
}

function forgetUser(host: HostState): void {
  setCallPresence(host, null);
  forgetSharedScreen(host);
  forgetScreenSources(host);
  closeScreenPickers(host);
  discardVideoPlayer(host);
  closeAllNotifications(host);
  refreshTray(host);
  deliverCallPresence(host);
  syncMiniWindowVisibility(host);
}
