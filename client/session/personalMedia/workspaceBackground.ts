import { INITIAL_BACKGROUND_STATE } from "./personalMediaState.ts";
import {
  apiGetWorkspaceBackground,
  apiGetWorkspaceBackgroundImage,
  apiResetWorkspaceBackground,
  apiUploadWorkspaceBackground,
} from "../../core/endpoints/personalMedia.ts";
import { untilAborted } from "../../core/scheduling/abortableDelay.ts";
import {
  isWorkspaceBackgroundSetting,
  MAX_WORKSPACE_BACKGROUND_BYTES,
  WORKSPACE_BACKGROUND_TYPES,
} from "../../records/personalMedia.ts";
import type { WorkspaceBackground } from "../../records/session.ts";
import type { MediaKind } from "./mediaKind.ts";

const MAX_PIXELS = 32_000_000;
const OPEN_TIMEOUT_MS = 15_000;

export const WORKSPACE_BACKGROUND: MediaKind<WorkspaceBackground> = {
  field: "background",
  database: "velmo-workspace-backgrounds",
  fileStore: "images",
  standard: INITIAL_BACKGROUND_STATE.background,
  isSetting: isWorkspaceBackgroundSetting,
  fileIdOf: ({ image }) => image?.id,
  fileTypes: WORKSPACE_BACKGROUND_TYPES,
  maxFileBytes: MAX_WORKSPACE_BACKGROUND_BYTES,
  decode: decodeBackgroundImage,
  api: {
    get: apiGetWorkspaceBackground,
    download: apiGetWorkspaceBackgroundImage,
    upload: apiUploadWorkspaceBackground,
    reset: apiResetWorkspaceBackground,
  },
  texts: {
    refusedFile: "Выберите изображение JPEG, PNG или WebP до 5 МиБ и 32 мегапикселей.",
    loadFailed: "Не удалось загрузить фон. Показан стандартный фон; повторим загрузку при подключении.",
    invalidReply: "Сервер вернул некорректную настройку фона.",
    saveFailed: "Не удалось сохранить фон. Повторите попытку.",
  },
};

export async function decodeBackgroundImage(blob: Blob, signal: AbortSignal): Promise<string> {
  const url = URL.createObjectURL(blob);
  const image = new Image();
  const { promise: loaded, resolve, reject } = Promise.withResolvers();
  const fail = () => reject(new Error("Не удалось открыть изображение фона."));
  const timer = setTimeout(fail, OPEN_TIMEOUT_MS);
  // Not `decode()`: that would unpack a picture before its size is known.
  Object.assign(image, { onload: resolve, onerror: fail, src: url });
  try {
    await untilAborted(loaded, signal, "Background cancelled");
    if (image.naturalWidth * image.naturalHeight > MAX_PIXELS) {
      throw new Error("Изображение должно быть не больше 32 мегапикселей.");
    }
    return url;
  } catch (error) {
    URL.revokeObjectURL(url);
    throw error;
  } finally {
    clearTimeout(timer);
    image.onload = image.onerror = null;
  }
}
