/*
 * Turns a failure into a sentence for the room's screen, or into a bare camera code that can be
 * passed on. Both functions reduce the error to its message and match the end of it, one against a
 * table and the other against a pattern.
 */
import { messageOf } from "../../../shared/untrusted.ts";

/**
 * The first entry that matches wins. A code that is itself the ending of a longer one would have
 * to stand after it.
 */
const TEXTS: readonly (readonly [code: string, text: string])[] = [
  ["room_mode_disabled", "Режим переговорной выключен на сервере."],
  ["secure_storage_unavailable", "Разблокируйте системное хранилище паролей. Без него регистрация ПК недоступна."],
  ["room_storage_unavailable", "Не удалось открыть сохранённые настройки комнаты."],
  ["room_conflict", "Состояние комнаты изменилось. Дождитесь обновления и повторите действие."],
  ["configuration_approval_required", "Администратор пространства должен подтвердить изменение настроек."],
  ["invalid_configuration", "Проверьте настройки оборудования и адрес камеры."],
  ["forbidden", "Доступ отозван или приглашение больше не действует."],
  ["local_acceptance_required", "Сначала подтвердите подключение в комнате."],
  ["room_runtime_unavailable", "Для RTSP нужна сборка Велмо с модулем переговорной."],
  ["media_maintenance", "На сервере выполняется обслуживание звонков."],
  ["camera_authentication", "Камера отклонила учётные данные. Исправьте подключение и повторите проверку."],
  ["camera_destination_blocked", "Адрес камеры не входит в разрешённые сети."],
  ["camera_configuration", "Проверьте настройки подключения камеры."],
  ["camera_codec_unsupported", "Камера должна передавать H.264 или H.265."],
  ["camera_media_failed", "Видео камеры недоступно. Звук и конференция продолжают работать."],
  ["camera_connection_failed", "Не удалось подключиться к камере."],
];

const OTHER = "Не удалось выполнить действие. Проверьте соединение и повторите.";

/** The bridge puts words of its own before the host's code, so only the end of the message counts. */
export function describeRoomError(error: unknown): string {
  // A message like "request failed: room_conflict" finds the room_conflict text. Anything after
  // the code, even a full stop, leads to the general sentence.
  const message = messageOf(error);
  return TEXTS.find(([code]) => message.endsWith(code))?.[1] ?? OTHER;
}

/** The code of a failed camera, or nothing when the error has none. */
export function cameraErrorCode(error: unknown): string {
  // "open: camera_media_failed" gives camera_media_failed. The code need not be in the table, but
  // a digit or capital in it prevents a match. RoomMediaPublisher relies on the empty result to
  // put in its own default.
  return /camera_[a-z_]+$/.exec(messageOf(error))?.[0] ?? "";
}
