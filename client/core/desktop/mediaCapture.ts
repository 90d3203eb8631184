import type {
  MediaAccessReport,
  MediaAccessRequest,
  MediaAccessStatus,
  Outcome,
  ScreenSourceView,
} from "../../../shared/desktop/bridge.ts";
import { askHost, isDesktop, tellHost } from "./bridge.ts";

/** In a browser everything counts as granted: its own prompt decides later. */
export function desktopEnsureMediaAccess(request: MediaAccessRequest): Promise<MediaAccessReport> {
  const assumed = isDesktop() ? "unknown" : "granted";
  const status = (asked?: boolean): MediaAccessStatus => (asked ? assumed : "not-requested");
  return askHost((bridge) => bridge.ensureMediaAccess(request), {
    camera: status(request.camera),
    microphone: status(request.microphone),
    screen: status(request.screen),
  });
}

/** Chooses what the next screen capture records. */
export async function desktopSetScreenSource(sourceId: string): Promise<Outcome> {
  const id = sourceId.trim();
  return id ? tellHost((bridge) => bridge.setScreenSource(id)) : { ok: false };
}

export function pickDefaultScreenSource(): Promise<{ ok: boolean; source: ScreenSourceView | null }> {
  const none = { ok: false, source: null };
  return askHost<{ ok: boolean; source: ScreenSourceView | null }>(async (bridge) => {
    const sources = await bridge.listScreenSources();
    const source = sources.find(({ kind }) => kind === "screen") ?? sources[0];
    return source?.id ? { ok: (await bridge.setScreenSource(source.id)).ok, source } : none;
  }, none);
}

/** True when the host has armed the source that this call shared last. */
export async function desktopPrepareScreenShareRecovery(): Promise<boolean> {
  return (await askHost((bridge) => bridge.prepareScreenShareRecovery(), { available: false })).available;
}

export async function desktopClearScreenShareRecoverySource(): Promise<void> {
  await tellHost((bridge) => bridge.clearScreenShareRecoverySource());
}
