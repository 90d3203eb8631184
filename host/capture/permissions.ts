import type { Session, WebContents } from "electron";
import { isOneOf, messageOf } from "../../shared/untrusted.ts";
import type { HostState } from "../hostState.ts";
import { isTrustedAddress, isTrustedPermissionRequestingOrigin } from "../pages/pageAddresses.ts";
import { askForDevice } from "./mediaAccess.ts";

const CAPTURE_PERMISSIONS = ["media", "mediaKeySystem", "display-capture"];

/** Without these a page cannot call the local API bridge. The browser engine has used all three names. */
const LOOPBACK_PERMISSIONS = ["local-network", "local-network-access", "loopback-network"];

/** Whatever is not named here is refused: the client reaches notifications and the clipboard through the bridge. */
export function configureMediaPermissions(host: HostState, session: Session): void {
  session.setPermissionCheckHandler((page, permission, origin, { requestingUrl }) =>
    isPermitted(host, page, permission, requestingUrl || origin),
  );
  session.setPermissionRequestHandler(async (page, permission, answer, details) => {
    if (!isPermitted(host, page, permission, details.requestingUrl)) return answer(false);
    if (permission !== "media" || host.platform !== "darwin") return answer(true);
    const isGranted = await askMacOs(host, ("mediaTypes" in details && details.mediaTypes) || []);
    // The question may have stood longer than the consent.
    answer(isGranted && mayCapture(host));
  });
}

function isPermitted(host: HostState, page: WebContents | null, permission: string, frameAddress: string): boolean {
  // The asking frame counts, not only the window around it; a worker has no window at all.
  if (isOneOf(LOOPBACK_PERMISSIONS, permission)) {
    return isTrustedAddress(frameAddress) && (!page || isTrustedPermissionRequestingOrigin(page));
  }
  if (!isTrustedPermissionRequestingOrigin(page)) return false;
  if (permission === "fullscreen") return true;
  if (permission === "clipboard-sanitized-write") return isTrustedAddress(frameAddress);
  return isOneOf(CAPTURE_PERMISSIONS, permission) && mayCapture(host);
}

/** A meeting-room computer may only while somebody in the room agrees to it. */
export function mayCapture({ profile, roomDeviceHost }: HostState): boolean {
  return !profile.roomModeActive || roomDeviceHost?.canCapture() === true;
}

async function askMacOs(host: HostState, mediaTypes: string[]): Promise<boolean> {
  const wants = (type: string) => mediaTypes.length === 0 || mediaTypes.includes(type);
  try {
    if (wants("video") && !(await askForDevice(host, "camera"))) return false;
    return !wants("audio") || (await askForDevice(host, "microphone"));
  } catch (error) {
    host.log.warn("[permissions] macOS media access prompt failed", { error: messageOf(error) });
    return false;
  }
}
