import { asList, asRecord, asText, isLowerCaseUuid, isOneOf } from "../../../shared/untrusted.ts";
import { isSecureAddress, readHandshakeLink } from "../handshake/handshakeAddresses.ts";
import { isHandshakeSecret } from "../handshake/proofKey.ts";

/** The server that a pairing has to belong to. */
export interface PairingDiscovery {
  origin: string;
  instanceId: string;
}

/** How a scanned or typed code names its pairing. */
export type PairingReference = { lookup_code: string } | { pairing_id: string; credential: string };

export const MAX_PAIRING_INPUT_LENGTH = 2048;

/** Null when the server offers no pairing. */
export function readPairingDiscovery(document: unknown): PairingDiscovery | null {
  const { schema_version, instance_id, pairing_origin, auth } = asRecord(document);
  const { methods, sso_policy } = asRecord(auth);
  const origin = validatePairingOrigin(asText(pairing_origin));
  const offered =
    schema_version === 1 && asList(methods).includes("qr") && isOneOf(["optional", "required"], sso_policy);
  return offered && isLowerCaseUuid(instance_id) && origin ? { origin, instanceId: instance_id } : null;
}

/** Fails with a sentence for the user. */
export function parsePairingInput(text: string, server: PairingDiscovery): PairingReference {
  const code = text.trim().toUpperCase().replace(/[ -]/g, "");
  if (/^[A-Z2-7]{12}$/.test(code)) return { lookup_code: code };

  const link = readHandshakeLink(text.trim(), "pair", ["v", "origin", "instance", "id", "credential"]);
  const isSound = link?.v === "1" && isLowerCaseUuid(link.id) && isHandshakeSecret(link.credential);
  if (!isSound || text.length > MAX_PAIRING_INPUT_LENGTH || !validatePairingOrigin(link.origin)) {
    throw new Error("Это не QR входа в Велмо. Отсканируйте код устройства или введите код из 12 символов.");
  }
  if (link.origin !== server.origin || link.instance !== server.instanceId) {
    throw new Error(
      "Этот QR относится к другому серверу. Выберите его через «Корпоративный сервер» и повторите сканирование.",
    );
  }
  return { pairing_id: link.id, credential: link.credential };
}

export function formatLookupCode(code: string): string {
  return code.replace(/.{4}(?=.)/g, "$& ");
}

/** Null for anything but the bare origin of a secure address. */
function validatePairingOrigin(text: string): string | null {
  const url = URL.parse(text);
  return url?.origin === text && isSecureAddress(url) ? text : null;
}
