import { type HandlerDetails, shell, type WebContents, type WindowOpenHandlerResponse } from "electron";
import { TOOL_AUTH_WINDOW_NAME } from "../../shared/desktop/bridge.ts";
import { messageOf, trimmedText } from "../../shared/untrusted.ts";
import { assetKey } from "../apiBridge/assetKey.ts";
import type { HostState } from "../hostState.ts";
import { isSecureAddress } from "../servers/serverAddress.ts";
import { clientWebPreferences, ISOLATED_PAGE } from "../windows/webPreferences.ts";
import { showsPage } from "../windows/windowState.ts";
import { isRendererNavigationUrl } from "./pageAddresses.ts";

/** The one gate to the system's handlers: any other scheme could start a program. */
export function openExternalUrl(host: HostState, target: unknown): boolean {
  const url = URL.parse(trimmedText(target));
  if (!url || !isExternalOpenUrl(url)) return false;
  const key = assetKey(host, url);
  if (key) url.searchParams.set("key", key);
  shell.openExternal(url.href).catch((error: unknown) => {
    host.log.warn("[desktop] failed to open external url", { site: url.protocol + url.host, error: messageOf(error) });
  });
  return true;
}

/** For every page that holds the bridge: it stays on the client's own addresses, and links open outside. */
export function configureExternalNavigation(host: HostState, page: WebContents): void {
  page.on("will-navigate", (event) => {
    if (isRendererNavigationUrl(host, event.url)) return;
    event.preventDefault();
    openExternalUrl(host, event.url);
  });
  page.setWindowOpenHandler((request) => answerWindowRequest(host, page, request));
  page.on("did-create-window", (window, { url }) => {
    if (isRendererNavigationUrl(host, url)) configureExternalNavigation(host, window.webContents);
    else confineToolAuthPopup(host, window.webContents);
  });
}

function answerWindowRequest(host: HostState, opener: WebContents, request: HandlerDetails): WindowOpenHandlerResponse {
  const { url, frameName } = request;
  if (frameName === TOOL_AUTH_WINDOW_NAME) {
    const allowed = showsPage(host.mainWindow, opener) && isToolAuthAddress(host, url);
    // No preload script, so no bridge. Like every opened window it closes with its opener.
    if (allowed) return allow(ISOLATED_PAGE);
  } else if (isRendererNavigationUrl(host, url)) {
    return allow(clientWebPreferences(host));
  }
  openExternalUrl(host, url);
  return { action: "deny" };
}

function allow(webPreferences: Electron.WebPreferences): WindowOpenHandlerResponse {
  return { action: "allow", overrideBrowserWindowOptions: { autoHideMenuBar: true, webPreferences } };
}

/** A sign-in passes through several sites, but never to an unencrypted one or into the client's pages. */
function confineToolAuthPopup(host: HostState, popup: WebContents): void {
  const guard = (event: { url: string; preventDefault(): void }) => {
    if (!isToolAuthAddress(host, event.url)) event.preventDefault();
  };
  popup.on("will-navigate", guard);
  popup.on("will-redirect", guard);
  popup.setWindowOpenHandler(({ url }) => {
    openExternalUrl(host, url);
    return { action: "deny" };
  });
}

function isToolAuthAddress(host: HostState, address: string): boolean {
  const url = URL.parse(address);
  return url !== null && isSecureAddress(url, host) && !isRendererNavigationUrl(host, address);
}

function isExternalOpenUrl({ protocol }: URL): boolean {
  return ["http:", "https:", "mailto:", "tel:"].includes(protocol);
}
