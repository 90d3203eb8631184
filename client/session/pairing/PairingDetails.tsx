import { minutesAndSeconds } from "../../core/dates/durationTexts.ts";
import { formatLookupCode } from "./pairingInput.ts";
import type { PairingView } from "./pairingView.ts";

/** The code for the other device, and all that the user should compare before saying yes. */
export function PairingDetails({ view, secondsLeft }: { view: PairingView; secondsLeft: number }) {
  const facts = [
    ["Сервер", view.origin],
    ["Аккаунт", view.account?.label],
    ["Новое устройство", view.device_name && [view.device_name, view.platform].filter(Boolean).join(" · ")],
  ].filter(([, value]) => value);

  return (
    <div className="pairingDetails">
      {(view.qr_image || view.lookup_code) && (
        <div className="pairingOffer">
          {view.qr_image && (
            <img src={view.qr_image} width={224} height={224} alt="QR-код для подключения устройства" />
          )}
          {view.lookup_code && (
            <>
              <code>{formatLookupCode(view.lookup_code)}</code>
              <p className="handshakeHint">Нет камеры? Введите этот код на другом устройстве</p>
            </>
          )}
        </div>
      )}
      <div className="pairingFacts">
        <p className="handshakeHint" role="timer">
          Действует ещё {minutesAndSeconds(secondsLeft)}
        </p>
        <dl>
          {facts.map(([name, value]) => (
            <div key={name}>
              <dt>{name}</dt>
              <dd>{value}</dd>
            </div>
          ))}
        </dl>
        {view.comparison_code && (
          <p className="pairingComparison">
            Код сравнения — должен совпадать на обоих устройствах
            <strong>{view.comparison_code}</strong>
          </p>
        )}
      </div>
    </div>
  );
}
