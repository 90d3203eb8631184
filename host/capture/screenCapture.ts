import { type DesktopCapturerSource, screen, type Session } from "electron";
import type { ScreenSourceView } from "../../shared/desktop/bridge.ts";
import { messageOf } from "../../shared/untrusted.ts";
import { joinedSessionKey } from "../calls/callPresence.ts";
import type { HostState } from "../hostState.ts";
import { listDesktopCaptureSources, mapDesktopCaptureSource, sourceKind } from "./captureSources.ts";
import { mayCapture } from "./permissions.ts";
import { selectDesktopScreenSource } from "./picker/pickerWindow.ts";

/** Answers a page's request for the screen with a source chosen here. System sound is never captured. */
export function configureScreenCapture(host: HostState, session: Session): void {
  session.setDisplayMediaRequestHandler(
    async (_request, answer) => {
      const source = await grantSource(host).catch((error: unknown) => {
        host.log.error("[desktop-capture] request failed", { error: messageOf(error) });
        return null;
      });
      answer(source && { video: source });
    },
    { useSystemPicker: false },
  );
}

export async function listScreenSources(host: HostState): Promise<ScreenSourceView[]> {
  return (await listDesktopCaptureSources(host)).map(mapDesktopCaptureSource);
}

export async function chooseScreenSource(host: HostState): Promise<ScreenSourceView | null> {
  const source = await selectDesktopScreenSource(host, await listDesktopCaptureSources(host));
  return source && mapDesktopCaptureSource(source);
}

async function grantSource(host: HostState): Promise<DesktopCapturerSource | null> {
  // Taken before any wait: it serves this one request, whatever becomes of it.
  const { pendingSourceId } = host;
  host.pendingSourceId = "";

  const sources = await listDesktopCaptureSources(host);
  host.log.info("[desktop-capture] display media requested", {
    sourceCount: sources.length,
    hasPendingSource: pendingSourceId !== "",
  });
  const source = sources.find(({ id }) => id === pendingSourceId) ?? (await selectDesktopScreenSource(host, sources));
  // The choice may have taken longer than the consent.
  if (!mayCapture(host)) return null;
  if (source) rememberShare(host, source);
  else host.log.warn("[desktop-capture] no source selected");
  return source;
}

function rememberShare(host: HostState, source: DesktopCapturerSource): void {
  const kind = sourceKind(source);
  host.log.info("[desktop-capture] source selected", { kind });

  void host.remoteControlHost?.stop("screen_changed");
  const display = kind === "screen" && screen.getAllDisplays().find(({ id }) => String(id) === source.display_id);
  host.remoteControlCapture = display ? { kind: "screen", displayId: source.display_id, bounds: display.bounds } : null;

  const sessionKey = joinedSessionKey(host);
  host.activeCallScreenShare = sessionKey ? { sourceId: source.id, sessionKey } : null;
}
