import { type NativeImage, nativeImage } from "electron";
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { messageOf } from "../../shared/untrusted.ts";
import type { HostState } from "../hostState.ts";
import { findAppIcon } from "../windows/appIcon.ts";

const TEMPLATE_FILE = "VelmoTrayTemplate.png";

const MACOS_TRAY_ICON_REPRESENTATIONS = [
  { file: TEMPLATE_FILE, scaleFactor: 1 },
  { file: "VelmoTrayTemplate@2x.png", scaleFactor: 2 },
];

/** An empty image when no file can be used: the tray entry is needed all the same. */
export function createTrayIcon(host: HostState): NativeImage {
  return host.platform === "darwin" ? (loadTemplateIcon(host) ?? loadMacOsFallback(host)) : loadColourIcon(host);
}

/** macOS tints a template image to suit a light or a dark menu bar. */
function loadTemplateIcon(host: HostState): NativeImage | null {
  let icon: NativeImage | null = null;
  let representations = 0;
  for (const { file, scaleFactor } of MACOS_TRAY_ICON_REPRESENTATIONS) {
    try {
      const buffer = readFileSync(join(host.appDir, "host", file));
      const image = nativeImage.createFromBuffer(buffer, { scaleFactor });
      if (image.isEmpty()) {
        host.log.error("[tray] macOS template representation is empty", { file, scaleFactor });
        continue;
      }
      if (icon) icon.addRepresentation({ scaleFactor, buffer });
      else icon = image;
      representations += 1;
    } catch (error) {
      host.log.error("[tray] failed to load macOS template representation", {
        file,
        scaleFactor,
        error: messageOf(error),
      });
    }
  }
  if (!icon) return null;
  icon.setTemplateImage(true);
  host.log.info("[tray] loaded macOS template icon", {
    representations,
    size: icon.getSize(),
    scaleFactors: icon.getScaleFactors(),
  });
  return icon;
}

function loadMacOsFallback(host: HostState): NativeImage {
  const iconPath = findTrayIcon(host);
  const image = iconPath ? nativeImage.createFromPath(iconPath) : nativeImage.createEmpty();
  if (image.isEmpty()) host.log.error("[tray] no usable macOS tray icon is available");
  else host.log.warn("[tray] using fallback macOS tray icon");
  return scaled(image, 18);
}

function loadColourIcon(host: HostState): NativeImage {
  const iconPath = findTrayIcon(host);
  if (!iconPath) {
    host.log.error("[tray] no icon candidate available");
    return nativeImage.createEmpty();
  }
  const icon = scaled(nativeImage.createFromPath(iconPath), host.platform === "win32" ? 16 : 22);
  host.log.info("[tray] loaded icon", { iconPath, size: icon.getSize(), empty: icon.isEmpty() });
  return icon;
}

function findTrayIcon({ appDir }: HostState): string | undefined {
  const template = join(appDir, "host", TEMPLATE_FILE);
  return findAppIcon(appDir) ?? (existsSync(template) ? template : undefined);
}

function scaled(image: NativeImage, size: number): NativeImage {
  return image.isEmpty() ? image : image.resize({ width: size, height: size });
}
