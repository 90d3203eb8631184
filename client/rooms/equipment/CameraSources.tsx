import { useState } from "react";
import type { RoomConfigInput } from "../../../shared/rooms/roomConfig.ts";
import { SecretInput } from "../../look/administration/FormRow.tsx";
import { Button } from "../../look/controls/Button.tsx";
import { Field, SelectField, TextAreaField, TextField } from "../../look/controls/Field.tsx";
import { PlusGlyph, TrashGlyph } from "../../look/icons/glyphs.ts";
import { Chip } from "../../look/status/Chip.tsx";
import {
  changeSource,
  MOST_SOURCES,
  newSource,
  readNetworks,
  removeSource,
  type RoomSourceInput,
} from "./sourceRules.ts";

interface CameraSourcesProps {
  form: RoomConfigInput;
  cameras: readonly MediaDeviceInfo[];
  /** This build can read network cameras. */
  readsNetworkCameras: boolean;
  disabled: boolean;
  onChange: (form: RoomConfigInput) => void;
}

export function CameraSources({ form, cameras, readsNetworkCameras, disabled, onChange }: CameraSourcesProps) {
  const { sources, selectedCamera } = form;
  const isFull = sources.length >= MOST_SOURCES;
  const add = (kind: RoomSourceInput["kind"]) =>
    onChange({ ...form, sources: [...sources, newSource(kind, crypto.randomUUID())] });
  return (
    <fieldset className="card equipmentGroup" disabled={disabled}>
      <legend>Камеры</legend>
      {sources.map((source) => (
        <CameraSource
          key={source.id}
          source={source}
          cameras={cameras}
          onChange={(change) => onChange(changeSource(form, source.id, change))}
          onRemove={() => onChange(removeSource(form, source.id))}
        />
      ))}
      <div className="equipmentActions">
        <Button icon={PlusGlyph} disabled={isFull} onClick={() => add("usb")}>
          Добавить USB-камеру
        </Button>
        <Button icon={PlusGlyph} disabled={isFull || !readsNetworkCameras} onClick={() => add("rtsp")}>
          Добавить RTSP-камеру
        </Button>
      </div>
      {!readsNetworkCameras && <p className="equipmentNote">В этой сборке нет проверенного RTSP-модуля.</p>}
      <SelectField
        label="Активная камера"
        value={selectedCamera}
        onChange={(event) => onChange({ ...form, selectedCamera: event.target.value })}
      >
        <option value="">Камера не выбрана</option>
        {sources.map(({ id, name }) => (
          <option key={id} value={id}>
            {name}
          </option>
        ))}
      </SelectField>
    </fieldset>
  );
}

interface CameraSourceProps {
  source: RoomSourceInput;
  cameras: readonly MediaDeviceInfo[];
  onChange: (change: Partial<RoomSourceInput>) => void;
  onRemove: () => void;
}

function CameraSource({ source, cameras, onChange, onRemove }: CameraSourceProps) {
  const { name, kind, deviceId } = source;
  return (
    <div className="equipmentSource" role="group" aria-label={name}>
      <div className="equipmentSourceHead">
        <TextField
          label="Название камеры"
          maxLength={120}
          value={name}
          onChange={(event) => onChange({ name: event.target.value })}
        />
        <Chip>{kind === "usb" ? "USB" : "RTSP"}</Chip>
        <Button variant="danger" icon={TrashGlyph} onClick={onRemove}>
          Удалить вход
        </Button>
      </div>
      {kind === "usb" ? (
        <SelectField
          label="Устройство"
          value={deviceId}
          onChange={(event) => onChange({ deviceId: event.target.value })}
        >
          <option value="">Выберите камеру</option>
          <DeviceOptions devices={cameras} chosenId={deviceId} unnamed="Камера" />
        </SelectField>
      ) : (
        <NetworkCameraFields source={source} onChange={onChange} />
      )}
    </div>
  );
}

function NetworkCameraFields({ source, onChange }: Pick<CameraSourceProps, "source" | "onChange">) {
  // Kept as typed: read back from the list of networks, it would lose every new line before the next address.
  const [networks, setNetworks] = useState("");
  return (
    <>
      <Field label="Новое RTSP-подключение">
        {(control) => (
          <SecretInput
            {...control}
            placeholder="rtsp://… · пусто — сохранить прежнее"
            value={source.url ?? ""}
            onChange={(event) => onChange({ url: event.target.value || undefined })}
          />
        )}
      </Field>
      <TextAreaField
        label="Разрешённые IP-адреса или сети"
        rows={2}
        placeholder="192.168.10.20/32 · пусто — сохранить прежние"
        value={networks}
        onChange={(event) => {
          setNetworks(event.target.value);
          onChange({ destinations: readNetworks(event.target.value) });
        }}
      />
      <TextField
        label="Задержка микрофона, мс"
        type="number"
        min={0}
        max={2000}
        step={20}
        value={source.audioDelayMs}
        onChange={(event) => onChange({ audioDelayMs: event.target.valueAsNumber || 0 })}
      />
      <p className="equipmentNote">Адрес и пароль сохраняются только на этом ПК. Звук RTSP-камеры не используется.</p>
    </>
  );
}

interface DeviceOptionsProps {
  devices: readonly MediaDeviceInfo[];
  chosenId: string | undefined;
  unnamed: string;
}

/** Before the devices were looked for, and after one was unplugged, the stored choice still has its place. */
export function DeviceOptions({ devices, chosenId, unnamed }: DeviceOptionsProps) {
  const isKnown = !chosenId || devices.some(({ deviceId }) => deviceId === chosenId);
  return (
    <>
      {!isKnown && <option value={chosenId}>{unnamed}</option>}
      {devices.map(({ deviceId, label }) => (
        <option key={deviceId} value={deviceId}>
          {label || unnamed}
        </option>
      ))}
    </>
  );
}
