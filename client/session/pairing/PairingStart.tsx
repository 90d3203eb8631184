import { type ReactNode, type SyntheticEvent, useState } from "react";
import { useStore } from "zustand";
import { Button } from "../../look/controls/Button.tsx";
import { TextField } from "../../look/controls/Field.tsx";
import { CameraGlyph, QrGlyph } from "../../look/icons/glyphs.ts";
import type { PairingFlow } from "./pairingFlow.ts";
import { MAX_PAIRING_INPUT_LENGTH } from "./pairingInput.ts";
import { canScanQr, QrCamera } from "./QrCamera.tsx";

interface PairingStartProps {
  flow: PairingFlow;
  deviceName: string;
  nameField: ReactNode;
}

/** The choice between showing a code and taking the other device's. */
export function PairingStart({ flow, deviceName, nameField }: PairingStartProps) {
  const busy = useStore(flow.store, (state) => state.busy);
  const [code, setCode] = useState("");
  const [scanning, setScanning] = useState(false);

  function resolve(text: string) {
    setScanning(false);
    void flow.resolve(text);
  }

  function submit(event: SyntheticEvent) {
    event.preventDefault();
    resolve(code);
  }

  function giveUpCamera() {
    setScanning(false);
    flow.store.setState({ error: "Камера недоступна. Введите код с другого устройства." });
  }

  return (
    <>
      <div className="handshakeForm">
        {!flow.signedIn && nameField}
        <Button
          variant="primary"
          icon={QrGlyph}
          disabled={busy || !deviceName.trim()}
          onClick={() => flow.create(deviceName)}
        >
          Показать QR-код
        </Button>
      </div>
      <p className="pairingDivider">или используйте код другого устройства</p>
      <form className="handshakeForm" noValidate onSubmit={submit}>
        {canScanQr() && (
          <Button icon={CameraGlyph} disabled={busy} onClick={() => setScanning(!scanning)}>
            {scanning ? "Закрыть камеру" : "Сканировать QR-код"}
          </Button>
        )}
        {scanning && <QrCamera onScan={resolve} onUnavailable={giveUpCamera} />}
        <TextField
          className="pairingCodeField"
          label="Код с другого устройства"
          placeholder="ABCD EFGH JKLM"
          maxLength={MAX_PAIRING_INPUT_LENGTH}
          autoComplete="off"
          spellCheck={false}
          value={code}
          onChange={(event) => setCode(event.target.value)}
        />
        <Button type="submit" disabled={busy || !code.trim()}>
          Проверить код
        </Button>
      </form>
    </>
  );
}
