import type { MediaAccessReport } from "../../../../shared/desktop/bridge.ts";
import { errorMessageOf, errorNameOf, isRefusedBySystem } from "../room/roomErrors.ts";

export interface CaptureRequest {
  cameraEnabled: boolean;
  microphoneEnabled: boolean;
}

const REFUSED = /notallowed|permission|denied|blocked/i;
const BUSY = /notreadable|could not start video source|device in use|busy/i;
const BUSY_ON_WINDOWS = /notreadable|could not start video source|in use|busy|failed to allocate|track start/i;
const MISSING = /notfound|no camera|requested device not found/i;

/** `deniedDetail` names what the system refused before any capture was tried, as in "camera=denied". */
export function describeCaptureError(
  error: unknown,
  { cameraEnabled, microphoneEnabled }: CaptureRequest,
  access?: Pick<MediaAccessReport, "platform"> | null,
  deniedDetail = "",
): string {
  const text = error ? `${errorNameOf(error)} ${errorMessageOf(error, "Media capture failed")}`.trim() : "";
  const cameraRefused = cameraEnabled && (REFUSED.test(text) || deniedDetail.includes("camera="));

  if (cameraEnabled && access?.platform === "win32") {
    if (cameraRefused)
      return "Нет доступа к камере. Проверьте Параметры Windows → Конфиденциальность и безопасность → Камера и разрешите доступ для приложения.";
    if (BUSY_ON_WINDOWS.test(text))
      return "Не удалось включить камеру. Проверьте, что камера не занята другим приложением, включена в Windows и доступна в настройках конфиденциальности. После этого попробуйте включить видео ещё раз.";
    if (MISSING.test(text)) return "Камера не найдена. Подключите камеру или выберите другое устройство.";
  }
  if (cameraEnabled && BUSY.test(text))
    return "Не удалось включить камеру. Возможно, она занята другим приложением или временно недоступна. Закройте другие приложения с камерой и попробуйте снова.";
  // Only the desktop reports on access.
  const remedy = access
    ? "в настройках системы и перезапустите приложение"
    : isRefusedBySystem(error)
      ? "для браузера в настройках системы и попробуйте ещё раз"
      : "в настройках сайта (значок слева от адреса) и попробуйте ещё раз";
  if (cameraRefused) return `Нет доступа к камере. Разрешите доступ к камере ${remedy}.`;
  if (microphoneEnabled && (REFUSED.test(text) || deniedDetail.includes("microphone=")))
    return `Нет доступа к микрофону. Разрешите доступ к микрофону ${remedy}.`;

  const devices = [cameraEnabled && "camera", microphoneEnabled && "microphone"].filter(Boolean).join(" + ");
  return `Media capture failed for ${devices || "device"}${text ? ` (${text})` : ""}`;
}
