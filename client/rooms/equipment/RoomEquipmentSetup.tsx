import { useCallback, useEffect, useState } from "react";
import type { RoomSnapshot } from "../../../shared/rooms/roomBridge.ts";
import type { RoomConfigInput } from "../../../shared/rooms/roomConfig.ts";
import { describeRoomError } from "../app/roomErrorTexts.ts";
import { roomBridgeRequest } from "../app/roomHost.ts";
import { Button } from "../../look/controls/Button.tsx";
import { SelectField } from "../../look/controls/Field.tsx";
import { ChevronDownGlyph, CloseGlyph, SearchGlyph } from "../../look/icons/glyphs.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { CameraSources, DeviceOptions } from "./CameraSources.tsx";
import { RoomEquipmentTest } from "./RoomEquipmentTest.tsx";
import { useEquipmentApproval } from "./useEquipmentApproval.ts";
import "./roomEquipment.css";

interface RoomEquipmentSetupProps {
  snapshot: RoomSnapshot;
  onClose: () => void;
}

/** Cameras, sound and screen of the room. Each time it opens, an administrator of the space has to allow the change. */
export function RoomEquipmentSetup({ snapshot, onClose }: RoomEquipmentSetupProps) {
  const [error, setError] = useState("");
  const { approval, isApproved, busy, request } = useEquipmentApproval(setError);
  return (
    <section className="roomEquipment">
      <header>
        <h2>Оборудование переговорной</h2>
        <Button variant="quiet" icon={CloseGlyph} onClick={onClose}>
          Закрыть настройки
        </Button>
      </header>
      {error && <Banner variant="danger">{error}</Banner>}
      {approval && isApproved ? (
        <EquipmentForm snapshot={snapshot} approvalId={approval.id} onError={setError} />
      ) : (
        <div className="roomEnroll">
          {approval ? (
            <>
              <p>
                В настройках пространства откройте «Переговорные» → эту комнату → «Разрешить настройку» и введите код.
              </p>
              <p className="farCode">{approval.code}</p>
              <p role="status">Код действует пять минут.</p>
            </>
          ) : (
            <p>Изменение оборудования должен разрешить владелец или администратор пространства.</p>
          )}
          {!approval && (
            <Button variant="primary" size="large" disabled={busy} onClick={() => void request()}>
              Получить код для администратора
            </Button>
          )}
        </div>
      )}
    </section>
  );
}

interface EquipmentFormProps {
  snapshot: RoomSnapshot;
  approvalId: string;
  onError: (text: string) => void;
}

function EquipmentForm({ snapshot, approvalId, onError }: EquipmentFormProps) {
  const [form, setForm] = useState<RoomConfigInput>(snapshot.config);
  const [devices, setDevices] = useState<readonly MediaDeviceInfo[]>([]);
  const displays = useDisplays();
  // Each save empties the fields that are written and never read back.
  const [saves, setSaves] = useState(0);
  const [saved, setSaved] = useState<RoomConfigInput>();
  const [busy, setBusy] = useState(false);
  const [testing, setTesting] = useState(false);
  const endTest = useCallback(() => setTesting(false), []);
  const isBlocked = busy || testing;
  const ofKind = (kind: MediaDeviceKind) => devices.filter((device) => device.kind === kind && device.deviceId);

  async function run(work: () => Promise<unknown>): Promise<boolean> {
    setBusy(true);
    onError("");
    try {
      await work();
      return true;
    } catch (error) {
      onError(describeRoomError(error));
      return false;
    } finally {
      setBusy(false);
    }
  }

  const save = () =>
    run(async () => {
      const { config } = await roomBridgeRequest("save-configuration", { approvalId, config: form });
      setForm(config);
      setSaved(config);
      setSaves((count) => count + 1);
      await roomBridgeRequest("display");
    });

  return (
    <>
      <p>
        Разрешение получено. Подключите камеру и USB-спикерфон. Проверка оборудования не подключает комнату к
        конференции.
      </p>
      <Button
        icon={SearchGlyph}
        disabled={isBlocked}
        onClick={() => void run(async () => setDevices(await scanRoomDevices(approvalId)))}
      >
        Найти микрофоны, камеры и динамики
      </Button>
      <div className="equipmentGroups">
        <CameraSources
          key={saves}
          form={form}
          cameras={ofKind("videoinput")}
          readsNetworkCameras={snapshot.mediaAvailable === true}
          disabled={isBlocked}
          onChange={setForm}
        />
        <fieldset className="card equipmentGroup" disabled={isBlocked}>
          <legend>Звук и экран</legend>
          <SelectField
            label="Микрофон"
            value={form.microphoneId}
            onChange={(event) => setForm({ ...form, microphoneId: event.target.value })}
          >
            <option value="">Системный микрофон</option>
            <DeviceOptions devices={ofKind("audioinput")} chosenId={form.microphoneId} unnamed="Микрофон" />
          </SelectField>
          <SelectField
            label="Динамик"
            value={form.speakerId}
            onChange={(event) => setForm({ ...form, speakerId: event.target.value })}
          >
            <option value="">Системный динамик</option>
            <DeviceOptions devices={ofKind("audiooutput")} chosenId={form.speakerId} unnamed="Динамик" />
          </SelectField>
          <SelectField
            label="Экран переговорной"
            value={form.displayId}
            onChange={(event) => setForm({ ...form, displayId: event.target.value })}
          >
            <option value="">Текущий экран</option>
            {displays.map(({ id, name }) => (
              <option key={id} value={id}>
                {name}
              </option>
            ))}
          </SelectField>
        </fieldset>
      </div>
      <div className="equipmentActions">
        <Button variant="primary" disabled={isBlocked} onClick={() => void save()}>
          Сохранить оборудование
        </Button>
        <Button disabled={isBlocked} onClick={() => void save().then((isSaved) => isSaved && setTesting(true))}>
          Проверить видео, звук и синхронизацию
        </Button>
        {form === saved && <span role="status">Настройки сохранены.</span>}
      </div>
      {testing && <RoomEquipmentTest config={form} approvalId={approvalId} onDone={endTest} />}
      <details className="roomTablet">
        <summary>
          Снять регистрацию ПК
          <ChevronDownGlyph size="small" />
        </summary>
        <p>
          Камера и микрофон будут остановлены, ключ комнаты и подключения удалены с этого ПК. Планшеты потеряют доступ.
        </p>
        <Button
          variant="dangerSolid"
          disabled={busy}
          onClick={() => void run(() => roomBridgeRequest("forget", { approvalId }))}
        >
          Снять регистрацию и выйти из режима переговорной
        </Button>
      </details>
    </>
  );
}

function useDisplays() {
  const [displays, setDisplays] = useState<readonly { id: string; name: string }[]>([]);
  useEffect(() => {
    let isOpen = true;
    roomBridgeRequest("displays").then(
      (found) => isOpen && setDisplays(found),
      () => undefined,
    );
    return () => void (isOpen = false);
  }, []);
  return displays;
}

/** A browser names the devices only to a page that has been allowed to use them, so each kind is opened for a moment. */
async function scanRoomDevices(approvalId: string): Promise<MediaDeviceInfo[]> {
  try {
    await roomBridgeRequest("preview", { approvalId });
    await openBriefly({ audio: true });
    // A room may have no camera of its own.
    await openBriefly({ video: true }).catch(() => undefined);
    return await navigator.mediaDevices.enumerateDevices();
  } finally {
    await roomBridgeRequest("stop-preview").catch(() => undefined);
  }
}

async function openBriefly(kind: MediaStreamConstraints): Promise<void> {
  const stream = await navigator.mediaDevices.getUserMedia(kind);
  for (const track of stream.getTracks()) track.stop();
}
