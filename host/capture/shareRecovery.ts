import { trimmedText } from "../../shared/untrusted.ts";
import { joinedSessionKey } from "../calls/callPresence.ts";
import type { HostState } from "../hostState.ts";
import { listDesktopCaptureSources } from "./captureSources.ts";
import { closeScreenPickers } from "./picker/pickerWindow.ts";

export function setPendingSource(host: HostState, sourceId: unknown): void {
  host.pendingSourceId = trimmedText(sourceId);
  host.log.info("[desktop-capture] pending source set", { hasSource: host.pendingSourceId !== "" });
}

/** Lets a share that broke off start again without the picker: only in the same call, and on the same source. */
export async function prepareScreenShareRecovery(host: HostState): Promise<{ available: boolean }> {
  const share = host.activeCallScreenShare;
  if (share?.sessionKey !== joinedSessionKey(host)) {
    host.pendingSourceId = "";
    return { available: false };
  }
  const sources = await listDesktopCaptureSources(host);
  // The user may have stopped sharing, or left the call, while the sources were listed.
  if (host.activeCallScreenShare !== share) return { available: false };

  const available = sources.some(({ id }) => id === share.sourceId);
  if (available) host.pendingSourceId = share.sourceId;
  else forgetScreenSources(host);
  return { available };
}

export function clearScreenShareRecovery(host: HostState): void {
  forgetSharedScreen(host);
  void host.remoteControlHost?.stop("sharing_stopped");
  closeScreenPickers(host);
  forgetScreenSources(host);
}

/** Nobody may control it any more. */
export function forgetSharedScreen(host: HostState): void {
  host.remoteControlCapture = null;
}

export function forgetScreenSources(host: HostState): void {
  host.pendingSourceId = "";
  host.activeCallScreenShare = null;
}
