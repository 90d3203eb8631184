import type { AuthReply } from "../../records/session.ts";

export type PairingState =
  | "waiting_for_receiver"
  | "pending_approval"
  | "approved"
  | "consumed"
  | "expired"
  | "cancelled"
  | "rejected";

/** Which of the two devices shows the code. */
export type PairingDirection = "existing_device" | "new_device";

/** The server's record of a pairing: the answer to every operation. */
export interface PairingView {
  id: string;
  origin: string;
  instance_id: string;
  state: PairingState;
  direction: PairingDirection;
  expires_at: string;
  /** These three come only once, to the device that shows them. */
  qr_data?: string;
  qr_image?: string;
  lookup_code?: string;
  comparison_code?: string;
  account?: { id: string; label: string };
  device_name?: string;
  platform?: string;
}

export interface PairingAnswer extends PairingView {
  /** Only in the answer to "redeem". */
  login?: AuthReply;
}

export const PAIRING_EXPIRED = "Время истекло. Начните вход заново.";

export function isPairingTerminal(state: PairingState): boolean {
  return state === "consumed" || state === "expired" || state === "cancelled" || state === "rejected";
}

/** Later answers leave out what the device has been told before. */
export function mergePairingView(held: PairingView | null, fresh: PairingView): PairingView {
  if (held?.id !== fresh.id) return fresh;
  const { qr_data, qr_image, lookup_code } = isPairingTerminal(fresh.state) ? fresh : held;
  return { ...fresh, qr_data, qr_image, lookup_code, account: fresh.account ?? held.account };
}

/** `receiving`: this is the device that gets the session. */
export function describePairingState({ state, direction, account }: PairingView, receiving: boolean): string {
  switch (state) {
    case "waiting_for_receiver":
      return receiving
        ? "Проверьте сервер и аккаунт, затем нажмите «Подключить это устройство»."
        : "На новом устройстве выберите «Войти по QR-коду» и отсканируйте этот код.";
    case "pending_approval":
      return direction === "new_device" && receiving && !account
        ? "На устройстве, где вы уже вошли, откройте профиль → Устройства → Подключить устройство по QR и отсканируйте этот код."
        : "Сравните код на обоих устройствах и подтвердите вход на устройстве, где вы уже вошли.";
    case "approved":
      return receiving
        ? "Вход подтверждён. Проверьте сервер и аккаунт, затем нажмите «Войти в этот аккаунт»."
        : "Вход подтверждён. Проверьте аккаунт на новом устройстве.";
    case "consumed":
      return receiving
        ? "Ответ о входе не получен. Начните заново; созданный сеанс можно отозвать на исходном устройстве."
        : "Новое устройство вошло в аккаунт. Оно появится в списке сеансов.";
    case "expired":
      return PAIRING_EXPIRED;
    case "cancelled":
      return "Запрос входа отменён.";
    case "rejected":
      return "Вход отклонён.";
    default:
      return "Подтверждайте только вход на своё устройство.";
  }
}
