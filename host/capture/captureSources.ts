import { desktopCapturer, type DesktopCapturerSource, type NativeImage } from "electron";
import type { ScreenSourceView } from "../../shared/desktop/bridge.ts";
import type { HostState } from "../hostState.ts";
import { getScreenCaptureAccessStatus } from "./mediaAccess.ts";

export async function listDesktopCaptureSources(host: HostState): Promise<DesktopCapturerSource[]> {
  // Listing is what makes macOS ask for screen recording.
  if (host.platform === "darwin" && getScreenCaptureAccessStatus() !== "granted") {
    await host.remoteControlHost?.stop("permission_prompt");
  }
  return desktopCapturer.getSources({
    types: ["screen", "window"],
    thumbnailSize: { width: 420, height: 236 },
    fetchWindowIcons: true,
  });
}

export function mapDesktopCaptureSource(source: DesktopCapturerSource): ScreenSourceView {
  return {
    id: source.id,
    name: source.name,
    kind: sourceKind(source),
    displayId: source.display_id,
    appIconDataUrl: toDataUrl(source.appIcon),
    thumbnailDataUrl: toDataUrl(source.thumbnail),
  };
}

export function sourceKind({ id }: DesktopCapturerSource): ScreenSourceView["kind"] {
  return id.startsWith("screen:") ? "screen" : "window";
}

function toDataUrl(image: NativeImage | null): string {
  return image && !image.isEmpty() ? image.toDataURL() : "";
}
