/*
 * Signs people in by a code tied to their phone number. Requesting or resending goes through
 * sendCode, which stores the pending request, and verifying finds it by id, admits the applicant
 * and opens a session. One request is kept per phone, so a new one replaces the last and its id
 * stops working.
 */
import { randomUUID } from "node:crypto";
import { admit, applicantOf, userByPhone, type Applicant } from "../../accounts/admission.ts";
import { signIn } from "../../accounts/sessions.ts";
import { Refusal } from "../../http/replies.ts";
import type { RequestBody } from "../../http/requestBody.ts";
import type { Messenger } from "../../messenger.ts";
import { SAMPLE_CODE } from "../../sample/facts.ts";

interface CodeRequest extends Applicant {
  id: string;
  sentAt: number;
  wrongTries: number;
}

const CHANNELS = ["sms", "otp_call"];
const MAX_WRONG_TRIES = 5;

/** Nothing is delivered anywhere: the code is always the sample one, and the answer shows it. */
export function phoneSignIn(messenger: Messenger): void {
  const { settings } = messenger;
  const requestsByPhone = messenger.keep("codeRequests", () => new Map<string, CodeRequest>());

  function sendCode(id: string, { phone, inviteCode }: Applicant, channel: string) {
    if (!CHANNELS.includes(channel)) {
      const details = { available_channels: CHANNELS };
      throw new Refusal(422, "otp_channel_unavailable", "Этот способ доставки недоступен.", details);
    }
    // With no earlier request the time counts as 0, which makes the wait negative and lets the
    // code go out.
    const lastSentAt = requestsByPhone.get(phone)?.sentAt ?? 0;
    // With a wait of 30 seconds and 12.4 gone, 17.6 rounds up to 18, so a client that waits as
    // told is not early. The wait applies to the phone, so asking for a fresh request does not get
    // round it.
    const wait = Math.ceil(settings.resendWaitSeconds - (Date.now() - lastSentAt) / 1000);
    if (wait > 0) {
      throw new Refusal(429, "otp_resend_not_ready", "Код уже отправлен.", { retry_after_seconds: wait });
    }
    // A resend keeps its id but restarts the lifetime and clears the wrong tries. The invite code
    // is carried along for admission.
    requestsByPhone.set(phone, { id, phone, inviteCode, sentAt: Date.now(), wrongTries: 0 });
    return {
      request_id: id,
      delivery_channel: channel,
      available_channels: CHANNELS,
      expires_in_seconds: settings.codeSeconds,
      retry_after_seconds: settings.resendWaitSeconds,
      is_new_user: !userByPhone(messenger, phone),
      dev_code: SAMPLE_CODE,
    };
  }

  function codeRequestOf(body: RequestBody): CodeRequest {
    const request = requestsByPhone.values().find(({ id }) => id === body.text("request_id"));
    if (!request) throw codeExpired();
    return request;
  }

  messenger.publicRoute("POST /v1/auth/request-otp", ({ body }) =>
    sendCode(randomUUID(), applicantOf(messenger, body), body.text("channel") || "sms"),
  );

  messenger.publicRoute("POST /v1/auth/resend-otp", ({ body }) => {
    const request = codeRequestOf(body);
    return sendCode(request.id, request, body.text("channel") || "sms");
  });

  messenger.publicRoute("POST /v1/auth/verify-otp", ({ body }) => {
    const request = codeRequestOf(body);
    const timedOut = Date.now() >= request.sentAt + settings.codeSeconds * 1000;
    // The limit is tested before the code: after five wrong tries the right one fails too, until a
    // resend resets the count.
    if (timedOut || request.wrongTries >= MAX_WRONG_TRIES) throw codeExpired();
    if (body.text("code").trim() !== SAMPLE_CODE) {
      request.wrongTries += 1;
      throw new Refusal(400, "invalid_otp", "Неверный код подтверждения.");
    }
    const user = admit(messenger, request);
    const answer = signIn(messenger, user, { deviceId: body.text("device_id"), platform: body.text("platform") });
    // Removed last, so if admission or sign-in throws, the same request can be tried again.
    // Afterwards the id is spent and the phone has no resend wait.
    requestsByPhone.delete(request.phone);
    return answer;
  });
}

/**
 * Shared by unknown, timed-out and exhausted requests, which a client therefore sees as one case.
 */
function codeExpired(): Refusal {
  return new Refusal(400, "expired_otp", "Срок действия кода истёк. Запросите новый код.");
}
