import type { IpcMainInvokeEvent } from "electron";
import type { HostState } from "../hostState.ts";
import { getRendererUrl, isSameSite, isTrustedAddress } from "../pages/pageAddresses.ts";
import { showsPage } from "../windows/windowState.ts";

/** `senderFrame` is null once the frame has navigated or gone. */
export type Sender = Pick<IpcMainInvokeEvent, "sender" | "senderFrame">;

/** The request comes from the main window's top frame, which shows a trusted address. */
export function trustedMainSender(host: HostState, event: Sender): boolean {
  return isMainFrameOfMainWindow(host, event) && isTrustedAddress(event.sender.getURL());
}

/** The request comes from the main window's top frame, which shows the client itself. */
export function trustedControlSender(host: HostState, event: Sender): boolean {
  return isMainFrameOfMainWindow(host, event) && isSameSite(event.senderFrame?.url ?? "", getRendererUrl(host));
}

/** The request may act for the signed-in person. */
export function trustedAccountSender(host: HostState, event: Sender): boolean {
  return holdsPersonalSession(host) && trustedMainSender(host, event) && trustedControlSender(host, event);
}

export function holdsPersonalSession(host: HostState): boolean {
  return !host.profile.roomModeActive && !host.serverSwitchInProgress;
}

/** A meeting-room computer takes part in calls without anybody being signed in. */
export function isSignedInOrRoom(host: HostState): boolean {
  return host.profile.roomModeActive || host.desktopAuthToken !== "";
}

function isMainFrameOfMainWindow(host: HostState, { sender, senderFrame }: Sender): boolean {
  return showsPage(host.mainWindow, sender) && senderFrame !== null && senderFrame === sender.mainFrame;
}
