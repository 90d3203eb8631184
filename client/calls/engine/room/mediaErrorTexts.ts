// The engine keeps failures as they were raised, because its rules match on the wording. Here they become sentences.
import type { RoomConnectionState } from "./CallRoomHandle.ts";

const BUSY = /notreadable|in use|busy|could not start/i;
const MISSING = /notfound|not found|overconstrained/i;
const UNREACHABLE = "Нет связи с сервером звонков. Проверьте подключение к интернету и попробуйте переподключиться.";
const UNKNOWN = "Со звуком или видео что-то пошло не так. Попробуйте ещё раз или переподключитесь.";
const NOT_SET_UP = "Звонки на этом сервере не настроены. Обратитесь к администратору.";

/** The first row whose patterns all match speaks. */
const SENTENCES: [patterns: RegExp[], sentence: string][] = [
  [
    [/capture failed for microphone/i, BUSY],
    "Микрофон занят другим приложением. Закройте его и включите микрофон ещё раз.",
  ],
  [[/capture failed for microphone/i, MISSING], "Микрофон не найден. Подключите его или выберите другой."],
  [[/capture failed for microphone/i], "Не удалось включить микрофон. Проверьте устройство и попробуйте ещё раз."],
  [
    [/capture failed for camera/i, /overconstrained/i],
    "Камера не поддерживает нужное качество. Попробуйте другую камеру.",
  ],
  [[/capture failed for camera/i, MISSING], "Камера не найдена. Подключите её и включите видео ещё раз."],
  [[/capture failed for camera/i], "Не удалось включить камеру. Проверьте устройство и попробуйте ещё раз."],
  [
    [/does not support camera or microphone/i],
    "Здесь нет доступа к микрофону и камере. Откройте звонок в приложении или в другом браузере.",
  ],
  [[/no screen video track/i], "Не удалось получить изображение экрана. Выберите экран или окно ещё раз."],
  [
    [/engine not connected|pc connection|publication of local track timed out|negotiation/i],
    "Не удалось передать звук или видео. Попробуйте переподключиться или сменить сеть.",
  ],
  [[/insufficient permissions/i], "У вас нет права передавать звук и видео в этом звонке. Обратитесь к организатору."],
  [
    [/token|unauthorized|not allowed|forbidden/i],
    "Сервер звонков не принял подключение. Выйдите из звонка и войдите снова.",
  ],
  [[/signal|websocket|unreachable|failed to fetch|network|timed out/i], UNREACHABLE],
  [[/requested device not found/i], "Устройство не найдено. Подключите его или выберите другое."],
];

/** What to show for the handle's `mediaError`. A room that failed without a word gets a sentence too. */
export function describeMediaError(mediaError: string, roomState?: RoomConnectionState): string {
  if (!mediaError) return roomState === "failed" ? UNREACHABLE : "";
  if (mediaError.startsWith("LiveKit не настроен")) return NOT_SET_UP;
  if (mediaError === "Не удалось подключиться к LiveKit") return UNREACHABLE;
  if (/[а-яё]/i.test(mediaError) && !mediaError.startsWith("Media capture failed")) return mediaError;
  return SENTENCES.find(([patterns]) => patterns.every((pattern) => pattern.test(mediaError)))?.[1] ?? UNKNOWN;
}

/** Only where the sentence says so: a new connection opens no microphone that was refused. */
export function isReconnectingAdvised(mediaError: string): boolean {
  return /переподключи/.test(describeMediaError(mediaError));
}
