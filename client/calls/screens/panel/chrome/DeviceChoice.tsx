import { TextButton } from "../../../../look/controls/Button.tsx";
import { CheckGlyph } from "../../../../look/icons/glyphs.ts";
import { storeDevice } from "../../../engine/devices/chosenDevices.ts";
import type { AudioDeviceEntry, DeviceInventoryStatus } from "../../../engine/devices/deviceListRules.ts";
import { useCallPanel } from "../model/CallPanelModel.ts";

interface DeviceListProps {
  title: string;
  devices: readonly AudioDeviceEntry[];
  chosenId: string;
  onChoose: (deviceId: string) => void;
}

const INVENTORY_HINTS: Partial<Record<DeviceInventoryStatus, string>> = {
  withheld: "Браузер скрывает названия устройств до разрешения доступа. Разрешение можно изменить в настройках сайта.",
  error: "Не удалось обновить устройства. Показан предыдущий список. ",
  loading: "Проверяем устройства…",
  unsupported: "Этот браузер не предоставляет список устройств.",
};

export function DeviceChoice({ onDone }: { onDone: () => void }) {
  const { room } = useCallPanel();
  const hint = INVENTORY_HINTS[room.deviceInventoryStatus];
  const closeAnd = (kind: "microphone" | "output", choose: (deviceId: string) => void) => (deviceId: string) => {
    onDone();
    storeDevice(kind, deviceId);
    choose(deviceId);
  };
  return (
    <>
      {hint && (
        <p className="callMenuHint" role="status">
          {hint}
          {room.deviceInventoryStatus === "error" && (
            <TextButton onClick={() => room.refreshDevices()}>Повторить</TextButton>
          )}
        </p>
      )}
      <DeviceList
        title="Микрофон"
        devices={room.microphoneDevices}
        chosenId={room.selectedMicrophoneDeviceId}
        onChoose={closeAnd("microphone", room.setMicrophoneDevice)}
      />
      {room.audioOutputSupported && room.audioOutputDevices.length > 0 && (
        <DeviceList
          title="Динамики"
          devices={room.audioOutputDevices}
          chosenId={room.selectedAudioOutputDeviceId}
          onChoose={closeAnd("output", room.setAudioOutputDevice)}
        />
      )}
      {!room.audioOutputSupported && (
        <p className="callMenuHint">Выбор динамиков недоступен в этом браузере. Используется системный выход.</p>
      )}
    </>
  );
}

function DeviceList({ title, devices, chosenId, onChoose }: DeviceListProps) {
  return (
    <div role="group" aria-label={title}>
      <h3 className="callMenuHeading">{title}</h3>
      {devices.map(({ deviceId, label }) => (
        <button
          key={deviceId}
          type="button"
          className="menuItem"
          aria-pressed={deviceId === chosenId}
          onClick={() => onChoose(deviceId)}
        >
          <span>{label}</span>
          {deviceId === chosenId && <CheckGlyph />}
        </button>
      ))}
      {devices.length === 0 && <p className="callMenuHint">Нет доступных устройств</p>}
    </div>
  );
}
