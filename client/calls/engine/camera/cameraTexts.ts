import { errorMessageOf, isEngineFailure } from "../room/roomErrors.ts";

export const CAMERA_NOT_PUBLISHED =
  "Камера включена, но видеодорожка не публикуется. Попробуйте включить видео заново.";
export const CAMERA_LOST = "Видео перестало передаваться. Попробуйте включить его заново.";
export const EFFECT_FAILED =
  "Не удалось применить видеоэффект, поэтому камера выключена. Включите видео ещё раз или уберите эффект в настройках.";
export const PICTURE_FAILED =
  "Не удалось применить видеоэффект: фон не загрузился и заменён размытием. Выберите другой фон в настройках.";

export function cameraErrorText(error: unknown, conference: boolean): string {
  if (conference && isEngineFailure(error))
    return "Вошли в конференцию без видео: камеру не удалось подключить сразу. Можно попробовать включить её позже.";
  return errorMessageOf(error, "Не удалось включить камеру");
}
