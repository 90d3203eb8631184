import type { OnBeforeRequestListenerDetails } from "electron";
import type { HostState } from "../hostState.ts";
import { ensureDesktopServerIdentity } from "../servers/serverIdentity.ts";
import { isAlive } from "../windows/windowState.ts";
import { isRendererNavigationUrl } from "./pageAddresses.ts";

const REALTIME_PATH = "/api/v1/realtime";

type RequestDetails = Pick<OnBeforeRequestListenerDetails, "url" | "resourceType" | "webContentsId" | "frame">;

export function realtimeBaseUrl(apiOrigin: string): string {
  const { protocol, host } = new URL(apiOrigin);
  if (protocol !== "https:" && protocol !== "http:") throw new Error("Invalid API origin");
  return `${protocol === "https:" ? "wss:" : "ws:"}//${host}`;
}

/** A socket to the realtime path of any host: its address carries the user's token. */
export function isRealtimeRequest({ resourceType, url }: RequestDetails): boolean {
  return resourceType === "webSocket" && URL.parse(url)?.pathname === REALTIME_PATH;
}

/** Only from the main window's own page, only to the selected server, and never during a change of server. */
export function isRealtimeAllowed(host: HostState, details: RequestDetails): boolean {
  const { origin, username, password } = new URL(details.url);
  const isOwnServer = origin === realtimeBaseUrl(host.profile.apiOrigin) && !username && !password;
  return isOwnServer && !host.serverSwitchInProgress && isTrustedRenderer(host, details);
}

export async function admitRealtimeRequest(host: HostState, details: RequestDetails): Promise<boolean> {
  try {
    if (!isRealtimeAllowed(host, details)) return false;
    await ensureDesktopServerIdentity(host);
    // The page may have navigated, or a change of server begun, during the wait.
    return isRealtimeAllowed(host, details);
  } catch {
    return false;
  }
}

function isTrustedRenderer(host: HostState, { webContentsId, frame }: RequestDetails): boolean {
  const page = isAlive(host.mainWindow) ? host.mainWindow.webContents : null;
  if (!page || page.id !== webContentsId) return false;
  return isRendererNavigationUrl(host, page.getURL()) && (!frame || isRendererNavigationUrl(host, frame.url));
}
