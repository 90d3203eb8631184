import { useEffect, useEffectEvent, useMemo, useRef, useState } from "react";
import { useStore } from "zustand";
import { classNames } from "../../look/classNames.ts";
import { Button } from "../../look/controls/Button.tsx";
import { TextField } from "../../look/controls/Field.tsx";
import { QrGlyph } from "../../look/icons/glyphs.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { useApp } from "../../runtime/context.ts";
import { HandshakePanel } from "../handshake/HandshakePanel.tsx";
import { currentSession } from "../sessionState.ts";
import { useSecondsUntil } from "../signIn/useSecondsUntil.ts";
import { PairingDetails } from "./PairingDetails.tsx";
import { createPairingFlow, isLive, type PairingFlow, type PairingSide } from "./pairingFlow.ts";
import { PairingStart } from "./PairingStart.tsx";
import { pairingTransport } from "./pairingTransport.ts";
import { describePairingState, isPairingTerminal, PAIRING_EXPIRED } from "./pairingView.ts";
import "./PairingPanel.css";

interface PanelProps {
  disabled?: boolean;
  onOpenChange?(open: boolean): void;
}

/** On the sign-in screen: this device comes in with the help of one that is signed in. */
export function QrSignInPanel(props: PanelProps) {
  const app = useApp();
  const flow = usePairingFlow(useMemo(() => ({ onLogin: app.do.session.storeNewSession }), [app]));
  return <PairingPanel flow={flow} {...props} />;
}

/** In the list of devices: this device lets another one in. */
export function ConnectDevicePanel({ onLinked }: { onLinked(): void }) {
  const app = useApp();
  const flow = usePairingFlow(useMemo(() => ({ token: () => currentSession(app)?.accessToken }), [app]));
  const linked = useStore(flow.store, (state) => state.view?.state === "consumed");
  const open = useStore(flow.store, (state) => state.open);
  const tellLinked = useEffectEvent(onLinked);
  useEffect(() => {
    if (linked) tellLinked();
  }, [linked]);
  return (
    <div className={classNames("connectDevice", open && "card")}>
      <PairingPanel flow={flow} />
    </div>
  );
}

function usePairingFlow(side: PairingSide): PairingFlow {
  const flow = useMemo(() => createPairingFlow(pairingTransport, side), [side]);
  useEffect(() => flow.start(), [flow]);
  return flow;
}

function PairingPanel({ flow, disabled, onOpenChange }: PanelProps & { flow: PairingFlow }) {
  const { server, open, view, preview, busy } = useStore(flow.store);
  const { signedIn } = flow;
  if (!server) return null;
  return (
    <HandshakePanel
      label="Вход по QR-коду"
      heading={signedIn ? "Подключить устройство" : "Вход по QR-коду"}
      open={open}
      onOpenChange={onOpenChange}
      step={`${view?.state}/${preview}`}
      busy={busy}
      standalone={!signedIn}
      entry={
        <Button
          variant={signedIn ? undefined : "quiet"}
          icon={QrGlyph}
          disabled={disabled}
          onClick={() => flow.store.setState({ open: true })}
        >
          {signedIn ? "Подключить устройство по QR" : "Войти по QR-коду"}
        </Button>
      }
    >
      <p className="handshakeText">Подтверждайте только вход на своё устройство. Не передавайте код другим людям.</p>
      <PairingSteps flow={flow} />
    </HandshakePanel>
  );
}

function PairingSteps({ flow }: { flow: PairingFlow }) {
  const state = useStore(flow.store);
  const { view, preview, receiver, busy } = state;
  const [deviceName, setDeviceName] = useState("Мой компьютер");
  const secondsLeft = useSecondsUntil(view && Date.parse(view.expires_at));
  const actions = useRef<HTMLDivElement>(null);

  const error = state.error || state.pollError;
  const ended = view !== null && isPairingTerminal(view.state);
  const timedOut = view !== null && !ended && secondsLeft === 0;
  const running = view !== null && !ended && !timedOut;
  const mayClaim = running && preview && !flow.signedIn;
  const mayDecide = running && flow.signedIn && view.state === "pending_approval";
  const mayRedeem = running && receiver !== null && view.state === "approved";

  // The other device's move makes it this user's turn, and under a QR code the buttons may be out of sight.
  useEffect(() => {
    if (mayDecide || mayRedeem) actions.current?.scrollIntoView({ block: "nearest" });
  }, [mayDecide, mayRedeem]);

  const nameField = (
    <TextField
      label="Название этого устройства"
      maxLength={64}
      value={deviceName}
      onChange={(event) => setDeviceName(event.target.value)}
    />
  );

  return (
    <>
      {error && <Banner variant="danger">{error}</Banner>}
      {view ? (
        <Banner>
          {timedOut ? PAIRING_EXPIRED : describePairingState(view, receiver !== null || (preview && !flow.signedIn))}
        </Banner>
      ) : (
        <PairingStart flow={flow} deviceName={deviceName} nameField={nameField} />
      )}
      {running && <PairingDetails view={view} secondsLeft={secondsLeft} />}
      {mayClaim && nameField}
      <div ref={actions} className="handshakeActions pairingActions">
        {mayClaim && (
          <Button variant="primary" disabled={busy || !deviceName.trim()} onClick={() => flow.claim(deviceName)}>
            Подключить это устройство
          </Button>
        )}
        {mayDecide && (
          <>
            <Button variant="primary" disabled={busy} onClick={() => flow.decide("approve")}>
              Код совпадает — разрешить вход
            </Button>
            <Button disabled={busy} onClick={() => flow.decide("reject")}>
              Отклонить вход
            </Button>
          </>
        )}
        {mayRedeem && (
          <Button variant="primary" disabled={busy} onClick={flow.redeem}>
            Войти в этот аккаунт
          </Button>
        )}
        {(ended || timedOut || error) && (
          <Button variant={ended || timedOut ? "primary" : undefined} disabled={busy} onClick={flow.restart}>
            Начать заново
          </Button>
        )}
        <Button variant="quiet" disabled={busy} onClick={flow.cancel}>
          {isLive(state) && !timedOut ? "Отменить подключение" : "Назад"}
        </Button>
      </div>
    </>
  );
}
