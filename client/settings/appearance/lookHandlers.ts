import { apiUpdateDeviceAppearance } from "../../core/endpoints/devices.ts";
import type { AppearanceMode, CurrentDevice, LightTheme } from "../../records/session.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { mergeCurrentDevice } from "../../session/record/deviceLookRules.ts";
import { currentSession } from "../../session/sessionState.ts";
import { saveSetting } from "../saveSetting.ts";

export interface LookHandlers {
  setAppearance(appearance: AppearanceMode): Promise<void>;
  setLightTheme(lightTheme: LightTheme): Promise<void>;
}

export function createLookHandlers(app: AppRuntime): LookHandlers {
  async function changeLook(change: CurrentDevice, failureText: string) {
    const previous = mergeCurrentDevice(currentSession(app)?.currentDevice);
    const wanted = mergeCurrentDevice(previous, change);
    if (wanted.appearance === previous.appearance && wanted.light_theme === previous.light_theme) return;
    await saveSetting(app, {
      flag: "appearanceBusy",
      failureText,
      optimistic: { shown: { currentDevice: wanted }, previous: { currentDevice: previous } },
      request: async (token) => ({ currentDevice: (await apiUpdateDeviceAppearance(token, wanted)).current_device }),
    });
  }

  return {
    setAppearance: (appearance) => changeLook({ appearance }, "Не удалось изменить оформление"),
    setLightTheme: (light_theme) => changeLook({ light_theme }, "Не удалось изменить светлую тему"),
  };
}
