/*
 * Moves an account to a new device through a short-lived pairing that two devices share. If the
 * signed-in device starts it, the pairing waits for a receiver to claim it; if the new device
 * starts it, it goes straight to approval. A signed-in user then approves or rejects, and the new
 * device redeems an approved pairing for a session. Steps check the current state first, so they
 * cannot be repeated or taken out of order.
 */
import { randomInt, randomUUID } from "node:crypto";
import type { PairingState } from "../../../../client/session/pairing/pairingView.ts";
import { type Pairing, pairingRecord, pairingStateOf } from "../../accounts/pairings.ts";
import { checkedChallenge, provesChallenge } from "../../accounts/proofKeys.ts";
import { authenticate, newSecret, sessionsOf, signIn } from "../../accounts/sessions.ts";
import { newTimeCodeSecret } from "../../accounts/timeCodes.ts";
import { Refusal } from "../../http/replies.ts";
import type { RequestBody } from "../../http/requestBody.ts";
import type { PublicRequest, SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import { qrImage } from "../../qrImage.ts";

const LIFE_MS = 180_000;
/** Long enough for both devices to learn how it ended. */
const KEPT_MS = 600_000;

/** A signed-in device lets a new one into its account. Either of the two may show the code. */
export function pairing(messenger: Messenger): void {
  const pairings = messenger.keep("pairings", () => new Map<string, Pairing>());
  const userOf = ({ accessToken }: PublicRequest) => authenticate(messenger, accessToken).user;

  function find(belongs: (pairing: Pairing) => boolean): Pairing {
    const found = pairings.values().find(belongs);
    if (!found) throw new Refusal(404, "pairing_not_found", "Код не найден. Проверьте его или покажите новый.");
    return found;
  }

  /** For the new device by its verifier, for the signed-in one by its token. */
  function ownPairing(request: PublicRequest): Pairing {
    const verifier = request.body.text("receiver_verifier");
    const user = verifier ? undefined : userOf(request);
    const isOwn = (one: Pairing) => (user ? one.user === user : provesChallenge(verifier, one.receiver?.challenge));
    return find((one) => one.id === request.param("id") && isOwn(one));
  }

  // Settles a pairing for approve and reject alike. One that already has a user can be decided
  // only by that user; one started by a new device has none yet, so the caller must name it by its
  // code or credential.
  function decide({ user, sessionId, param, body, origin }: SignedRequest, state: PairingState) {
    const found = find((one) => one.id === param("id") && (one.user ? one.user === user : isNamedBy(body, one)));
    expectState(found, "pending_approval");
    expectConfirmation(body, user.id);
    if (body.text("comparison_code") !== found.comparisonCode) throw mismatch();
    // The deciding session is noted because redeeming checks that it still exists. A rejection
    // leaves the user as it was, so a new device's pairing never gains an account that way.
    Object.assign(found, { state, deciderId: sessionId, user: state === "approved" ? user : found.user });
    return pairingRecord(messenger, found, origin, user);
  }

  messenger.publicRoute("POST /v1/auth/pairings", (request) => {
    // Swept whenever a pairing is created: ten minutes past expiry, which is thirteen after its
    // start.
    for (const old of pairings.values()) if (Date.now() > old.expiresAt + KEPT_MS) pairings.delete(old.id);
    // The two directions start with opposite halves filled in: a new device brings a receiver and
    // no user, a signed-in one a user and no receiver. Any direction other than "new_device" needs
    // a valid token.
    const created: Pairing = {
      id: randomUUID(),
      expiresAt: Date.now() + LIFE_MS,
      credential: newSecret(),
      lookupCode: newTimeCodeSecret().slice(0, 12),
      comparisonCode: String(randomInt(100_000, 1_000_000)),
      ...(request.body.text("direction") === "new_device"
        ? { direction: "new_device", state: "pending_approval", receiver: receiverOf(request.body) }
        : { direction: "existing_device", state: "waiting_for_receiver", user: userOf(request) }),
    };
    pairings.set(created.id, created);
    const record = pairingRecord(messenger, created, request.origin);
    const { origin, instance_id: instance, id } = record;
    const link = `velmo://pair#${new URLSearchParams({ v: "1", origin, instance, id, credential: created.credential })}`;
    return { ...record, qr_data: link, qr_image: qrImage(link), lookup_code: created.lookupCode };
  });

  messenger.publicRoute("POST /v1/auth/pairings/resolve", (request) => {
    const found = find((one) => isNamedBy(request.body, one));
    // A pairing can be looked up only in its starting state, which depends on who started it.
    expectState(found, found.direction === "new_device" ? "pending_approval" : "waiting_for_receiver");
    // The pairing's own user comes first. Failing that, a caller with a token is authenticated,
    // and one without gets the record with no user.
    return pairingRecord(
      messenger,
      found,
      request.origin,
      found.user ?? (request.accessToken ? userOf(request) : undefined),
    );
  });

  messenger.publicRoute("POST /v1/auth/pairings/:id/claim", ({ param, body, origin }) => {
    const found = find((one) => one.id === param("id") && isNamedBy(body, one));
    // This state occurs only when a signed-in device started the pairing. The first claim moves it
    // on, so a second device gets 409.
    expectState(found, "waiting_for_receiver");
    Object.assign(found, { state: "pending_approval", receiver: receiverOf(body) });
    return pairingRecord(messenger, found, origin);
  });

  messenger.route("POST /v1/auth/pairings/:id/approve", (request) => decide(request, "approved"));
  messenger.route("POST /v1/auth/pairings/:id/reject", (request) => decide(request, "rejected"));

  // No state is demanded, so both sides can still read how a pairing ended until it is swept.
  messenger.publicRoute("POST /v1/auth/pairings/:id/status", (request) =>
    pairingRecord(messenger, ownPairing(request), request.origin),
  );

  messenger.publicRoute("POST /v1/auth/pairings/:id/cancel", (request) => {
    const found = ownPairing(request);
    // Even an approved pairing can be withdrawn by either side, as long as it has not been
    // redeemed.
    expectState(found, "waiting_for_receiver", "pending_approval", "approved");
    found.state = "cancelled";
    return pairingRecord(messenger, found, request.origin);
  });

  messenger.publicRoute("POST /v1/auth/pairings/:id/redeem", ({ param, body, origin }) => {
    const verifier = body.text("receiver_verifier");
    // The lookup code is not enough here: the caller must prove the challenge that the receiver
    // gave when it joined.
    const found = find((one) => one.id === param("id") && provesChallenge(verifier, one.receiver?.challenge));
    expectState(found, "approved");
    const { user, receiver } = found;
    if (!user || receiver?.deviceId !== body.text("device_id")) throw mismatch();
    expectConfirmation(body, user.id);
    // Approval lasts no longer than the session that gave it. If that device has signed out since,
    // the pairing is cancelled for good.
    if (!sessionsOf(messenger, user.id).some(({ id }) => id === found.deciderId)) {
      found.state = "cancelled";
      throw new Refusal(409, "pairing_closed", "Устройство, подтвердившее вход, вышло из аккаунта. Начните заново.");
    }
    // Set before the record is built, so the answer already shows the pairing as consumed and a
    // second redeem is refused.
    found.state = "consumed";
    return { ...pairingRecord(messenger, found, origin), login: signIn(messenger, user, receiver, { paired: true }) };
  });
}

/**
 * The short code suffices alone; the credential counts only together with the pairing's id.
 */
function isNamedBy(body: RequestBody, { id, credential, lookupCode }: Pairing): boolean {
  return (
    body.text("lookup_code") === lookupCode ||
    (body.text("pairing_id") === id && body.text("credential") === credential)
  );
}

/**
 * The name is trimmed and cut to 64 characters. The device id is tested for blanks but kept as
 * sent, and redeeming compares it in exactly that form.
 */
function receiverOf(body: RequestBody): Pairing["receiver"] {
  const name = body.text("device_name").trim().slice(0, 64);
  const deviceId = body.text("device_id");
  if (!name || !deviceId.trim()) throw new Refusal(400, "invalid_device", "Укажите название устройства.");
  return {
    challenge: checkedChallenge(body.text("receiver_challenge")),
    deviceId,
    platform: body.text("platform"),
    name,
  };
}

/**
 * Goes by pairingStateOf, not by the stored state field.
 */
function expectState(found: Pairing, ...states: PairingState[]): void {
  if (states.includes(pairingStateOf(found))) return;
  throw new Refusal(409, "pairing_closed", "Этот код уже использован или истёк. Начните заново.");
}

/**
 * The client states which account it believes it is dealing with, so a switch of account in
 * between stops the step.
 */
function expectConfirmation(body: RequestBody, userId: string): void {
  if (!body.flag("confirmed") || body.text("expected_user_id") !== userId) throw mismatch();
}

function mismatch(): Refusal {
  return new Refusal(409, "pairing_mismatch", "Данные подтверждения не совпали. Начните заново.");
}
