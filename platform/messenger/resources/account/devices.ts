/*
 * Keeps track of the devices a user signs in from: it registers their platform, lists those with
 * open sessions, signs out another device and saves the appearance of the one in use. The list is
 * derived from sessions, while platform, appearance and last use sit in the record that deviceOf
 * gives for a user and a device id. The routes save by writing straight into that record.
 */
import { endSession, sessionsOf } from "../../accounts/sessions.ts";
import { deviceOf, deviceRecord } from "../../accounts/users.ts";
import { Refusal } from "../../http/replies.ts";
import type { Messenger } from "../../messenger.ts";
import { timeText } from "../../timeText.ts";

const APPEARANCES = ["system", "light", "dark"] as const;
const LIGHT_THEMES = ["mint", "telegram"] as const;

export function devices(messenger: Messenger): void {
  messenger.routeBeforeTerms("POST /v1/auth/devices", ({ user, body }) => {
    // Trimming comes before the check, so an id made of spaces is refused and creates no device.
    const deviceId = body.text("device_id").trim();
    if (!deviceId) throw new Refusal(400, "invalid_device", "Не удалось зарегистрировать устройство.");
    deviceOf(user, deviceId).platform = body.text("platform");
    return { current_device: deviceRecord(user, deviceId) };
  });

  // Those on which the user is signed in, the last used first: the one that asks.
  messenger.route("GET /v1/auth/devices", ({ user, deviceId }) => ({
    devices: [...new Set(sessionsOf(messenger, user.id).map((session) => session.deviceId))]
      .map((id) => ({ id, ...deviceOf(user, id) }))
      .sort((a, b) => (b.lastOnlineAt ?? 0) - (a.lastOnlineAt ?? 0))
      .map(({ id, platform, lastOnlineAt }) => ({
        device_id: id,
        platform,
        is_current: id === deviceId,
        last_online_at: timeText(lastOnlineAt),
      })),
  }));

  // Ends the sessions one by one where the device matches. A device with no session of this user
  // ends nothing, and that is not an error.
  messenger.route("DELETE /v1/auth/devices/:device/sessions", ({ user, deviceId, param }) => {
    if (param("device") === deviceId)
      throw new Refusal(400, "current_device", "Это устройство отключается выходом из аккаунта.");
    for (const session of sessionsOf(messenger, user.id)) {
      if (session.deviceId === param("device")) endSession(messenger, session);
    }
  });

  messenger.route("PUT /v1/auth/devices/me", ({ user, deviceId, body }) => {
    // Narrows free text to one of the listed values, or undefined. Both fields are required
    // together: a request with "dark" but no light theme is refused before anything is stored.
    const appearance = APPEARANCES.find((value) => value === body.text("appearance"));
    const lightTheme = LIGHT_THEMES.find((value) => value === body.text("light_theme"));
    if (!appearance || !lightTheme) throw new Refusal(400, "invalid_appearance", "Такого оформления нет.");
    Object.assign(deviceOf(user, deviceId), { appearance, lightTheme });
    return { current_device: deviceRecord(user, deviceId) };
  });
}
