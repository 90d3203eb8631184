import { useFormRequest } from "../../frame/forms/useFormRequest.ts";
import { Button } from "../../look/controls/Button.tsx";
import type { Glyph } from "../../look/icons/glyph.tsx";
import { DevicesGlyph, GlobeGlyph, MobileGlyph, MonitorGlyph } from "../../look/icons/glyphs.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { RetryBanner } from "../../look/status/RetryBanner.tsx";
import { Chip } from "../../look/status/Chip.tsx";
import { ListRow } from "../../look/surfaces/ListRow.tsx";
import type { SignedInDevice } from "../../records/account.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { ConnectDevicePanel } from "../../session/pairing/PairingPanel.tsx";
import { RowsLoading } from "../page/RowsLoading.tsx";
import { SettingsSection } from "../page/SettingsSection.tsx";
import { deviceList } from "./deviceList.ts";
import { deviceDisconnectErrorText, devicePlatformLabel, formatLastActivityRu } from "./deviceTexts.ts";
import "./DevicesPage.css";

export function DevicesPage() {
  const { settings } = useApp().do;
  const { items, loading, error, revokingIds } = useSlice(deviceList, (list) => list);
  const reload = () => void settings.loadDevices();
  return (
    <>
      <ConnectDevicePanel onLinked={reload} />
      <SettingsSection list title="Активные сеансы" hint="Устройства, на которых выполнен вход в ваш аккаунт.">
        {error && <RetryBanner onRetry={reload}>{error}</RetryBanner>}
        {loading && !items && <RowsLoading text="Загружаем активные сеансы..." />}
        {items?.map((device) => (
          <DeviceRow key={device.device_id} device={device} revoking={revokingIds.includes(device.device_id)} />
        ))}
        {items?.every((device) => device.is_current) && (
          <p>{items.length === 0 ? "Активных сеансов не найдено." : "Других активных устройств нет."}</p>
        )}
      </SettingsSection>
    </>
  );
}

function DeviceRow({ device, revoking }: { device: SignedInDevice; revoking: boolean }) {
  const { settings } = useApp().do;
  const { error, run } = useFormRequest(deviceDisconnectErrorText);
  return (
    <>
      <ListRow
        className="deviceRow"
        icon={platformGlyph(device.platform)}
        title={devicePlatformLabel(device.platform)}
        subtitle={`Последняя активность: ${formatLastActivityRu(device.last_online_at)}`}
        end={
          device.is_current ? (
            <Chip variant="accent">Текущее устройство</Chip>
          ) : (
            <Button
              variant="danger"
              size="small"
              busy={revoking}
              onClick={() => void run(() => settings.revokeDeviceSessions(device))}
            >
              {revoking ? "Отключаем..." : "Отключить"}
            </Button>
          )
        }
      />
      {error && <Banner variant="danger">{error}</Banner>}
    </>
  );
}

function platformGlyph(platform = ""): Glyph {
  if (/desktop/i.test(platform)) return MonitorGlyph;
  if (/ios|android/i.test(platform)) return MobileGlyph;
  return /web/i.test(platform) ? GlobeGlyph : DevicesGlyph;
}
