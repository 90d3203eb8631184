import { APP_PROTOCOL } from "../appIdentity.ts";
import { deliverRendererEvent } from "../bridge/events.ts";
import type { HostState } from "../hostState.ts";
import { showMainWindow } from "../windows/showMainWindow.ts";
import { isAlive } from "../windows/windowState.ts";

const LINK_PREFIX = `${APP_PROTOCOL}://`;

/** Windows and Linux hand a link over as an argument, to the first instance as well as to a later one. */
export function handleDeepLinkArgument(host: HostState, argv: string[]): void {
  handleDeepLink(host, argv.find((argument) => argument.startsWith(LINK_PREFIX)) ?? "");
}

export function handleDeepLink(host: HostState, rawUrl: string): void {
  const link = parseDeepLink(rawUrl);
  if (!link) return;
  host.pendingDeepLinks.push(link);
  const window = host.mainWindow;
  if (!isAlive(window) || window.webContents.isLoading() || window.webContents.isCrashed()) return;
  showMainWindow(host);
  deliverPendingDeepLinks(host);
}

export function deliverPendingDeepLinks(host: HostState): void {
  for (const url of host.pendingDeepLinks.splice(0)) deliverRendererEvent(host, "deep-link", { url }, "main");
}

function parseDeepLink(raw: string): string {
  const text = raw.trim();
  return !text || text.startsWith(LINK_PREFIX) ? text : LINK_PREFIX + text.replace(/^\/+/, "");
}
