import { deviceOf, deviceRecord } from "../accounts/users.ts";
import { Refusal } from "../http/replies.ts";
import type { Messenger } from "../messenger.ts";

const APPEARANCES = ["system", "light", "dark"] as const;
const LIGHT_THEMES = ["mint", "telegram"] as const;

export function devices(messenger: Messenger): void {
  messenger.routeBeforeTerms("POST /v1/auth/devices", ({ user, body }) => {
    const deviceId = body.text("device_id").trim();
    if (!deviceId) throw new Refusal(400, "invalid_device", "Не удалось зарегистрировать устройство.");
    deviceOf(user, deviceId).platform = body.text("platform");
    return { current_device: deviceRecord(user, deviceId) };
  });

  messenger.route("PUT /v1/auth/devices/me", ({ user, deviceId, body }) => {
    const appearance = APPEARANCES.find((value) => value === body.text("appearance"));
    const lightTheme = LIGHT_THEMES.find((value) => value === body.text("light_theme"));
    if (!appearance || !lightTheme) throw new Refusal(400, "invalid_appearance", "Такого оформления нет.");
    Object.assign(deviceOf(user, deviceId), { appearance, lightTheme });
    return { current_device: deviceRecord(user, deviceId) };
  });
}
