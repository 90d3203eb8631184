import { apiListDevices, apiRevokeDeviceSessions } from "../../core/endpoints/devices.ts";
import { askToConfirm } from "../../look/overlays/questions.tsx";
import type { SignedInDevice } from "../../records/account.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { loginSignal } from "../../session/login.ts";
import { currentSession } from "../../session/sessionState.ts";
import { createListLoader } from "../page/accountList.ts";
import { deviceList } from "./deviceList.ts";
import { activeSessionsErrorText, devicePlatformLabel } from "./deviceTexts.ts";

export interface DeviceHandlers {
  loadDevices(): Promise<void>;
  /** Asks first, then signs another device out. Throws what has failed. */
  revokeDeviceSessions(device: SignedInDevice): Promise<void>;
}

export function createDeviceHandlers(app: AppRuntime): DeviceHandlers {
  const list = app.slice(deviceList);
  const readDevices = async (token: string) => (await apiListDevices(token)).devices;

  return {
    loadDevices: createListLoader(app, list, readDevices, activeSessionsErrorText),

    async revokeDeviceSessions({ device_id: id, platform, is_current }) {
      if (is_current || list.get().revokingIds.includes(id)) return;
      const confirmed = await askToConfirm({
        title: `Отключить ${devicePlatformLabel(platform)}?`,
        text: "На этом устройстве потребуется войти снова.",
        confirmLabel: "Отключить",
        danger: true,
        signal: loginSignal(app),
      });
      const session = currentSession(app);
      if (!confirmed || !session) return;

      list.set(({ revokingIds }) => ({ revokingIds: [...revokingIds, id] }));
      try {
        await apiRevokeDeviceSessions(session.accessToken, id);
        list.set(({ items }) => ({ items: items && items.filter((device) => device.device_id !== id) }));
      } finally {
        list.set(({ revokingIds }) => ({ revokingIds: revokingIds.filter((other) => other !== id) }));
      }
    },
  };
}
