import type {
  FullscreenOutcome,
  MiniWindowRequest,
  Outcome,
  VideoPlayerPayload,
} from "../../../shared/desktop/bridge.ts";
import type { CallActionRequest } from "../../../shared/desktop/callPresence.ts";
import { normalizeVideoPlayerPayload } from "../../../shared/desktop/videoPlayerPayload.ts";
import { askHost, desktopBridge, tellHost } from "./bridge.ts";

export function desktopFocusWindow(): Promise<Outcome> {
  return tellHost((bridge) => bridge.focusWindow());
}

export function desktopCloseCurrentWindow(): Promise<Outcome> {
  return tellHost((bridge) => bridge.closeCurrentWindow());
}

export function desktopToggleWindowFullscreen(): Promise<FullscreenOutcome> {
  return askHost((bridge) => bridge.toggleWindowFullscreen(), { ok: false, fullScreen: false });
}

/** An older host can only toggle. The answer tells the window's actual state. */
export function desktopSetWindowFullscreen(fullScreen: boolean): Promise<FullscreenOutcome> {
  if (typeof desktopBridge()?.setWindowFullscreen !== "function") return desktopToggleWindowFullscreen();
  return askHost((bridge) => bridge.setWindowFullscreen(fullScreen), { ok: false, fullScreen: false });
}

export function desktopSetMiniWindowVisible(request: MiniWindowRequest): Promise<Outcome> {
  return tellHost((bridge) => bridge.setMiniWindowVisible(request));
}

/** Carries a button press in the compact call window to the main window. */
export function desktopDispatchCallAction(request: CallActionRequest): Promise<Outcome> {
  return tellHost((bridge) => bridge.dispatchCallAction(request));
}

export async function desktopGetVideoPlayerPayload(): Promise<VideoPlayerPayload> {
  return normalizeVideoPlayerPayload(await askHost((bridge) => bridge.getVideoPlayerPayload(), {}));
}
