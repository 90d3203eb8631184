import { INITIAL_RINGTONE_STATE } from "./personalMediaState.ts";
import { decodeRingtoneBlob, MAX_RINGTONE_WAV_BYTES } from "./ringtoneWav.ts";
import {
  apiGetRingtone,
  apiGetRingtoneAudio,
  apiResetRingtone,
  apiUploadRingtone,
} from "../../core/endpoints/personalMedia.ts";
import { isRingtoneSetting, RINGTONE_TYPES } from "../../records/personalMedia.ts";
import type { CallRingtone } from "../../records/session.ts";
import type { MediaKind } from "./mediaKind.ts";

export const RINGTONE: MediaKind<CallRingtone> = {
  field: "ringtone",
  database: "velmo-call-ringtones",
  fileStore: "audios",
  standard: INITIAL_RINGTONE_STATE.ringtone,
  isSetting: isRingtoneSetting,
  fileIdOf: ({ audio }) => audio?.id,
  fileTypes: RINGTONE_TYPES,
  maxFileBytes: MAX_RINGTONE_WAV_BYTES,
  decode: decodeRingtoneBlob,
  api: { get: apiGetRingtone, download: apiGetRingtoneAudio, upload: apiUploadRingtone, reset: apiResetRingtone },
  texts: {
    refusedFile: "Не удалось подготовить мелодию. Выберите MP3 или WAV до 5 МиБ и 30 секунд.",
    loadFailed: "Не удалось загрузить мелодию. Используется стандартная; повторим загрузку при подключении.",
    invalidReply: "Сервер вернул некорректную настройку мелодии.",
    saveFailed: "Не удалось сохранить мелодию. Повторите попытку.",
  },
};
