/*
 * Signs people in by a time-based code, enrolling phone numbers that have no account yet. A
 * request opens a challenge holding the secret and the tries left, and verifying looks that
 * challenge up by its id. A new secret lives only in its challenge until a code is accepted; then
 * it is stored for the phone and serves later sign-ins.
 */
import { randomUUID } from "node:crypto";
import { admit, applicantOf, phoneOf, userByPhone, type Applicant } from "../../accounts/admission.ts";
import { signIn } from "../../accounts/sessions.ts";
import { isCurrentTimeCode, newTimeCodeSecret } from "../../accounts/timeCodes.ts";
import { Refusal } from "../../http/replies.ts";
import type { Messenger } from "../../messenger.ts";
import { qrImage } from "../../qrImage.ts";
import { SAMPLE_CODE } from "../../sample/facts.ts";

interface Challenge extends Applicant {
  secret: string;
  triesLeft: number;
}

const TRIES = 5;

/** A real authenticator app works here; so does the sample code, for those without one at hand. */
export function authenticator(messenger: Messenger): void {
  const secretsByPhone = messenger.keep("authenticatorSecrets", () => new Map<string, string>());
  const challenges = messenger.keep("authenticatorChallenges", () => new Map<string, Challenge>());

  // Both enrolment and ordinary sign-in go through here, so verification treats them alike.
  function challenge(applicant: Applicant, secret: string): string {
    const id = randomUUID();
    challenges.set(id, { ...applicant, secret, triesLeft: TRIES });
    return id;
  }

  messenger.publicRoute("POST /v1/auth/request-authenticator", ({ body }) => {
    const phone = phoneOf(body);
    const enrolled = secretsByPhone.get(phone);
    if (enrolled) return { status: "code_required", challenge_id: challenge({ phone }, enrolled) };
    if (body.flag("login_only")) {
      throw new Refusal(403, "authenticator_not_enabled", "Вход через Authenticator не подключён.");
    }
    // Enrolling proves nothing about the number, so it never opens an account that exists.
    if (userByPhone(messenger, phone)) return { status: "pending_verification" };
    // Not yet saved under the phone: an enrolment that is given up leaves the number as it was.
    const secret = newTimeCodeSecret();
    const url = `otpauth://totp/Velmo:${encodeURIComponent(phone)}?secret=${secret}&issuer=Velmo`;
    return {
      status: "setup_required",
      enrollment_id: challenge(applicantOf(messenger, body), secret),
      authenticator_url: url,
      authenticator_qr_data: qrImage(url),
    };
  });

  messenger.publicRoute("POST /v1/auth/verify-authenticator", ({ body }) => {
    const id = body.text("challenge_id") || body.text("enrollment_id");
    const open = challenges.get(id);
    // Two enrolments may be open for one new number. Once the first is finished, the account
    // exists with another secret, and the second must not replace it. An account made by other
    // means in the meantime has the same effect.
    const overtaken = open && userByPhone(messenger, open.phone) && secretsByPhone.get(open.phone) !== open.secret;
    // Covers an unknown id as well as spent tries: after five wrong codes even a right one is
    // refused.
    if (!open?.triesLeft || overtaken) throw new Refusal(400, "expired_challenge", "Начните вход заново.");
    const code = body.text("code").trim();
    if (code !== SAMPLE_CODE && !isCurrentTimeCode(open.secret, code)) {
      open.triesLeft -= 1;
      throw new Refusal(400, "invalid_authenticator_code", "Неверный код из приложения.");
    }
    // Admission comes first, so if it throws, no secret is stored and the challenge stays open for
    // another attempt.
    const user = admit(messenger, open);
    secretsByPhone.set(open.phone, open.secret);
    challenges.delete(id);
    return signIn(messenger, user, { deviceId: body.text("device_id"), platform: body.text("platform") });
  });
}
