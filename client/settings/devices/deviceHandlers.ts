import { apiListDevices, apiRevokeDeviceSessions } from "../../core/endpoints/devices.ts";
import type { KeptRequest } from "../../core/requests/useFormRequest.ts";
import { askToConfirm } from "../../look/overlays/questions.tsx";
import type { SignedInDevice } from "../../records/account.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { loginSignal } from "../../session/login.ts";
import { currentSession } from "../../session/sessionState.ts";
import { createListLoader } from "../page/accountList.ts";
import { deviceList } from "./deviceList.ts";
import { activeSessionsErrorText, deviceDisconnectErrorText, devicePlatformLabel } from "./deviceTexts.ts";

export interface DeviceHandlers {
  loadDevices(): Promise<void>;
  /** Asks first, then signs another device out. A failure goes to `page` too, for whoever has left it. */
  revokeDeviceSessions(device: SignedInDevice, page: Pick<KeptRequest, "tellFailure">): Promise<void>;
}

export function createDeviceHandlers(app: AppRuntime): DeviceHandlers {
  const list = app.slice(deviceList);
  const readDevices = async (token: string) => (await apiListDevices(token)).devices;

  return {
    loadDevices: createListLoader(app, list, readDevices, activeSessionsErrorText),

    async revokeDeviceSessions({ device_id: id, platform, is_current }, page) {
      const { account } = app;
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

      list.set(({ revokingIds }) => ({ revokingIds: [...revokingIds, id], error: "" }));
      const error = await apiRevokeDeviceSessions(session.accessToken, id).then(
        () => "",
        (failure: unknown) => {
          page.tellFailure(failure, "Не удалось отключить устройство");
          return deviceDisconnectErrorText(failure);
        },
      );
      if (app.account !== account) return;
      list.set(({ items, revokingIds }) => ({
        revokingIds: revokingIds.filter((other) => other !== id),
        ...(error ? { error } : { items: items && items.filter((device) => device.device_id !== id) }),
      }));
    },
  };
}
