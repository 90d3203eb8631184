import type { PairingDirection, PairingState, PairingView } from "../../../client/session/pairing/pairingView.ts";
import type { Messenger } from "../messenger.ts";
import type { User } from "../organisation.ts";
import { timeText } from "../timeText.ts";
import { displayName } from "./users.ts";

export interface Pairing {
  id: string;
  direction: PairingDirection;
  state: PairingState;
  expiresAt: number;
  /** The secret in the QR code, and its short form for typing. */
  credential: string;
  lookupCode: string;
  comparisonCode: string;
  /** Whose account the new device enters. Where that device shows the code, nobody's until someone decides. */
  user?: User;
  /** The session that decided. An approval is worth nothing once that session has been ended. */
  deciderId?: string;
  receiver?: { challenge: string; deviceId: string; platform: string; name: string };
}

/** One origin under both names of this machine, so that a code shown under one can be scanned under the other. */
export function pairingOrigin(requestOrigin: string): string {
  return requestOrigin.replace("//localhost", "//127.0.0.1");
}

export function pairingStateOf({ state, expiresAt }: Pairing): PairingState {
  const open = state === "waiting_for_receiver" || state === "pending_approval" || state === "approved";
  return open && Date.now() >= expiresAt ? "expired" : state;
}

/** Without the secrets, which only the device that shows them is told. */
export function pairingRecord(
  { organisation }: Messenger,
  pairing: Pairing,
  origin: string,
  user = pairing.user,
): PairingView {
  return {
    id: pairing.id,
    origin: pairingOrigin(origin),
    instance_id: organisation.instanceId,
    state: pairingStateOf(pairing),
    direction: pairing.direction,
    expires_at: timeText(pairing.expiresAt),
    comparison_code: pairing.comparisonCode,
    account: user && { id: user.id, label: displayName(user) },
    device_name: pairing.receiver?.name,
    platform: pairing.receiver?.platform,
  };
}
