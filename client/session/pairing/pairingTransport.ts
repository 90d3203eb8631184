import { apiDiscoverServer } from "../../core/endpoints/discovery.ts";
import { apiPairingOperation, type PairingOperation } from "../../core/endpoints/signIn.ts";
import { createProofKey } from "../handshake/proofKey.ts";
import { describeDevice } from "../record/deviceId.ts";
import type { PairingAnswer } from "./pairingView.ts";

/** The keys of the device that will get the session: only their holder can redeem the pairing. */
export interface PairingReceiver {
  verifier: string;
  receiver_challenge: string;
  device_id: string;
  platform: string;
}

export interface PairingTransport {
  discover(): Promise<unknown>;
  request(operation: PairingOperation, id: string | undefined, body: object, token?: string): Promise<PairingAnswer>;
  receiver(): Promise<PairingReceiver>;
}

export const pairingTransport: PairingTransport = {
  discover: apiDiscoverServer,
  request: apiPairingOperation,
  receiver: createPairingReceiver,
};

async function createPairingReceiver(): Promise<PairingReceiver> {
  const key = await createProofKey();
  if (!key) throw new Error("Для входа нужен безопасный контекст браузера (HTTPS).");
  const { deviceId, platform } = await describeDevice();
  return { verifier: key.verifier, receiver_challenge: key.challenge, device_id: deviceId, platform };
}
