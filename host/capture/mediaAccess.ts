import { systemPreferences } from "electron";
import { basename } from "node:path";
import type { MediaAccessReport, MediaAccessStatus } from "../../shared/desktop/bridge.ts";
import { asRecord } from "../../shared/untrusted.ts";
import { APP_NAME } from "../appIdentity.ts";
import type { HostState } from "../hostState.ts";

type Device = "camera" | "microphone";

/** What the system allows. Only macOS has a say; it is asked about a camera or microphone that is still undecided. */
export async function ensureMediaAccess(host: HostState, request: unknown): Promise<MediaAccessReport> {
  const { camera, microphone, screen } = asRecord(request);
  const { platform } = host;
  if (platform !== "darwin") {
    const status = (asked: unknown) => (asked ? "granted" : "not-requested");
    return { camera: status(camera), microphone: status(microphone), screen: status(screen), platform };
  }
  return {
    camera: camera ? await settleDevice(host, "camera") : "not-requested",
    microphone: microphone ? await settleDevice(host, "microphone") : "not-requested",
    screen: screen ? getScreenCaptureAccessStatus() : "not-requested",
    platform,
    ...(screen ? getScreenCapturePermissionDetails(process.execPath, host.isPackaged) : {}),
  };
}

/** Answers at once when the user has decided before. Nobody who controls this computer from afar may answer instead. */
export async function askForDevice(host: HostState, device: Device): Promise<boolean> {
  if (systemPreferences.getMediaAccessStatus(device) !== "granted") {
    await host.remoteControlHost?.stop("permission_prompt");
  }
  return systemPreferences.askForMediaAccess(device);
}

export function getScreenCaptureAccessStatus(): MediaAccessStatus {
  try {
    return systemPreferences.getMediaAccessStatus("screen");
  } catch {
    return "unknown";
  }
}

async function settleDevice(host: HostState, device: Device): Promise<MediaAccessStatus> {
  const status = systemPreferences.getMediaAccessStatus(device);
  if (status !== "not-determined") return status;
  return (await askForDevice(host, device)) ? "granted" : "denied";
}

/** macOS grants screen recording to the application bundle, so the user has to be told which one that is. */
function getScreenCapturePermissionDetails(executablePath: string, isPackaged: boolean) {
  const bundlePath = /^.*?\.app/.exec(executablePath)?.[0] ?? executablePath;
  const name = basename(bundlePath) || `${APP_NAME}.app`;
  const path = bundlePath || name;
  const isDevelopmentShell = !isPackaged && name === "Electron.app";
  return {
    screenPermissionAppName: name,
    screenPermissionAppPath: path,
    screenPermissionMessage: isDevelopmentShell
      ? `Нет доступа к записи экрана. Разрешите запись экрана для ${name} (${path}): разрешение установленного приложения на среду разработки не действует. После включения перезапустите приложение.`
      : `Нет доступа к записи экрана. Разрешите запись экрана для ${name} в настройках macOS → Конфиденциальность и безопасность → Запись экрана. После включения перезапустите приложение.`,
  };
}
