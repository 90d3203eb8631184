import type { MediaAccessReport } from "../../../../shared/desktop/bridge.ts";
import type { StageParticipant } from "../participants/callEndpoints.ts";
import { errorMessageOf } from "../room/roomErrors.ts";
import { isCaptureCancelled } from "./screenShareRules.ts";

export const SHARE_UNSUPPORTED = "Этот браузер не поддерживает показ экрана.";
export const SOURCE_GONE = "Источник показа больше недоступен. Выберите экран или окно заново.";
export const REPUBLISH_FAILED = "Не удалось восстановить показ экрана. Нажмите «Возобновить показ».";
export const BROWSER_REFUSED =
  "Нет доступа к записи экрана. Разрешите её браузеру в настройках macOS → Конфиденциальность и безопасность → Запись экрана и перезапустите браузер.";

export function alreadySharingText(sharer: StageParticipant): string {
  const name = sharer.endpoint_label || sharer.display_name || sharer.phone_hint || sharer.user_id || "Другой участник";
  return `${name} уже показывает экран. Дождитесь окончания показа, чтобы начать свой.`;
}

export function screenPermissionText(access: MediaAccessReport): string {
  return (
    access.screenPermissionMessage ||
    "Нет доступа к записи экрана. Разрешите запись экрана для приложения в настройках macOS → Конфиденциальность и безопасность → Запись экрана. После включения перезапустите приложение."
  );
}

/** `access` is the host's answer, and none in a browser. */
export function screenCaptureFailureText(error: unknown, access: MediaAccessReport | null): string {
  if (!access || !isCaptureCancelled(error)) return errorMessageOf(error, "Не удалось начать показ экрана");
  if (access.screen !== "granted") return screenPermissionText(access);
  const path = access.screenPermissionAppPath ? ` Текущий исполняемый файл: ${access.screenPermissionAppPath}.` : "";
  return `macOS сообщает, что доступ к записи экрана уже выдан, но приложение всё равно не смогло начать захват.${path} Перезапустите приложение. Если ошибка повторится, удалите приложение из списка "Запись экрана", добавьте его заново и снова перезапустите.`;
}
