import { CHANNELS_ENABLED } from "../../core/config/buildSettings.ts";
import { chooseByKey } from "../../look/controls/options.ts";
import { Segments } from "../../look/controls/Segments.tsx";
import { useApp, useSlice, useSliceShallow } from "../../runtime/context.ts";
import { mergeCurrentDevice, normalizeAppearance } from "../../session/record/deviceLookRules.ts";
import { sessionState } from "../../session/sessionState.ts";
import { SettingsHeading, SettingsSection } from "../page/SettingsSection.tsx";
import { PreferenceSwitch } from "../preferences/PreferenceSwitch.tsx";
import { settingsBusy } from "../saveSetting.ts";
import { MessageTextSizeSetting } from "./MessageTextSizeSetting.tsx";
import { WorkspaceBackgroundSetting } from "./WorkspaceBackgroundSetting.tsx";
import "./appearance.css";

const APPEARANCES = [
  { value: "system", label: "Как в системе" },
  { value: "light", label: "Светлая" },
  { value: "dark", label: "Тёмная" },
] as const;

const LIGHT_THEMES = [
  { value: "mint", label: "Велмо", theme: "light" },
  { value: "telegram", label: "Telegram", theme: "telegram" },
] as const;

export function AppearancePage() {
  const app = useApp();
  return (
    <>
      <DeviceLookSetting />
      <MessageTextSizeSetting />
      <WorkspaceBackgroundSetting />
      {CHANNELS_ENABLED && (
        <SettingsSection title="Список чатов — настройка аккаунта">
          <PreferenceSwitch
            name="hideThreadsFromChatLists"
            label="Показывать треды только в разделе «Треды»"
            hint="Применяется на всех ваших устройствах. Треды скрываются из остальных списков чатов и не учитываются в их счётчиках. Уведомления и общий значок приложения не меняются."
            onChange={(hide) => void app.do.settings.saveHideThreadsFromChatLists(hide)}
          />
        </SettingsSection>
      )}
    </>
  );
}

function DeviceLookSetting() {
  const { settings } = useApp().do;
  const device = useSliceShallow(sessionState, ({ session }) => mergeCurrentDevice(session?.currentDevice));
  const busy = useSlice(settingsBusy, (flags) => flags.appearanceBusy);
  return (
    <SettingsSection title="Оформление на этом устройстве" hint="Изменение не влияет на другие ваши устройства.">
      <Segments
        label="Оформление на этом устройстве"
        options={APPEARANCES}
        value={normalizeAppearance(device.appearance)}
        busy={busy}
        onChange={(appearance) => void settings.setAppearance(appearance)}
      />
      <SettingsHeading
        title="Светлая тема"
        hint="Используется, когда оформление этого устройства работает в светлом режиме."
      />
      <div
        className="themeChoice"
        role="radiogroup"
        aria-label="Светлая тема на этом устройстве"
        aria-disabled={busy}
        onKeyDown={chooseByKey}
      >
        {LIGHT_THEMES.map(({ value, label, theme }) => (
          <button
            key={value}
            type="button"
            className="pictureChoice"
            role="radio"
            aria-checked={value === device.light_theme}
            tabIndex={value === device.light_theme ? 0 : -1}
            onClick={() => void settings.setLightTheme(value)}
          >
            {/* A theme only overrides the light one, which a dark page has to bring back first. */}
            <span data-theme="light" aria-hidden>
              <span className="themeSample canvas" data-theme={theme}>
                <i />
                <i />
                <i />
              </span>
            </span>
            {label}
          </button>
        ))}
      </div>
    </SettingsSection>
  );
}
