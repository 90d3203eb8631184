import { isDesktop } from "../../core/desktop/bridge.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { useApp } from "../../runtime/context.ts";
import { SettingsSection } from "../page/SettingsSection.tsx";
import { PreferenceSwitch } from "../preferences/PreferenceSwitch.tsx";
import { RingtoneSetting } from "./RingtoneSetting.tsx";

export function NotificationsPage() {
  const app = useApp();
  return (
    <>
      {!isDesktop() && globalThis.Notification?.permission === "denied" && (
        <Banner variant="warning">
          Браузер не показывает уведомления о сообщениях и звонках. Разрешите их в настройках сайта (значок слева от
          адреса).
        </Banner>
      )}
      <RingtoneSetting />
      <SettingsSection title="Уведомления">
        <PreferenceSwitch
          name="muteNewPublicSpaceGroups"
          label="Отключать уведомления в новых публичных группах пространств"
          hint="Настройка аккаунта применяется только при создании группы. Уведомления можно включить отдельно в каждом чате. Существующие чаты не изменятся."
          onChange={(mute) => void app.do.settings.saveMuteNewPublicSpaceGroups(mute)}
        />
      </SettingsSection>
    </>
  );
}
