import { expect, test } from "vitest";
import { serverNow } from "../../../shared/serverClock.ts";
import { RATE_LIMITED_TEXT } from "../../core/requests/failureTexts.ts";
import { offline, refusal } from "../testing/scriptedServer.ts";
import { createSessionRig } from "../testing/sessionRig.ts";
import { normalizePhoneNumber, withoutDoubledCountryCode } from "./phoneNumberRules.ts";
import { changeInviteCode, signInForm } from "./signInForm.ts";
import { signInHandlers } from "./signInHandlers.ts";
import { describeResendWait, secondsUntil } from "./signInTexts.ts";

const PROBE = "POST /v1/auth/request-authenticator";
const REQUEST = "POST /v1/auth/request-otp";
const CHALLENGE = { request_id: "r", delivery_channel: "flash_call", expires_in_seconds: 300, retry_after_seconds: 30 };

async function atPhoneStep() {
  const rig = createSessionRig();
  rig.server.answer(PROBE, refusal(403, "authenticator_not_enabled"));
  rig.server.answer(REQUEST, () => CHALLENGE);
  await rig.start();
  rig.app.resource(signInHandlers).changePhone("8 (999) 123-45-67");
  return {
    ...rig,
    signIn: rig.app.resource(signInHandlers),
    shown: () => ({ ...rig.state(), ...rig.app.slice(signInForm).get() }),
  };
}

test.each([
  [" 8 (999) 123-45-67 ", "+79991234567"],
  ["+49\u00a030\u20111234567", "+49301234567"],
  ["", /Введите номер телефона\./],
  ...["79991234567", "+7999123", "+7999123456789012", "+7 999 12+34567", "+7 999 123-45-67 доб"].map((text) => [
    text,
    /целиком/,
  ]),
] as [string, string | RegExp][])("the number %j", (text, outcome) => {
  if (outcome instanceof RegExp) expect(() => normalizePhoneNumber(text)).toThrow(outcome);
  else expect(normalizePhoneNumber(text)).toBe(outcome);
});

test.each([
  ["+7 999 000-01-42", "+79990000142"],
  ["8 (999) 000-01-42", "+79990000142"],
  ["+49301234567", "+49301234567"],
  ["812 000-01-42", "+78120000142"],
])("%j entered behind the preset country code", (text, number) => {
  expect(normalizePhoneNumber(withoutDoubledCountryCode(`+7${text}`))).toBe(number);
});

test.each([
  [74_001, "Повторная отправка через 1:15."],
  [1, "Повторная отправка через 0:01."],
  [-5000, "Можно запросить новый код."],
])("a wait of %i ms", (deadline, text) => {
  expect(describeResendWait(secondsUntil(deadline, 0))).toBe(text);
});

test("a number with an authenticator gets no code until one is asked for; a failure on the way keeps the step usable", async () => {
  const { app, server, signIn, shown } = await atPhoneStep();
  server.answer(PROBE, () => ({ status: "code_required", challenge_id: "c" }));
  changeInviteCode(app, "https://velmo.example/?invite=ab12");
  await signIn.requestLoginCode();
  expect([shown().authStep, server.sent(REQUEST)]).toEqual(["authenticator", []]);
  expect(server.sent(PROBE)[0]?.body).toEqual({ phone_e164: "+79991234567", login_only: true });

  server.answer(REQUEST, offline);
  await signIn.requestLoginCode(undefined, true);
  expect(shown()).toMatchObject({ authStep: "authenticator", authenticatorState: { challenge_id: "c" }, busy: false });

  server.answer(REQUEST, () => CHALLENGE);
  await signIn.requestLoginCode(undefined, true);
  expect(shown()).toMatchObject({ authStep: "verify", statusText: expect.stringMatching(/флеш-звонок\..* 300\s/) });
  expect(server.sent(REQUEST)[1]?.body).toMatchObject({ invite_code: "AB12", allow_conference_signup: false });
  expect(server.sent(PROBE)).toHaveLength(1);

  signIn.backToPhone();
  await signIn.requestLoginCode();
  expect(shown().authStep).toBe("authenticator");
});

test.each([
  [refusal(403, "invite_required"), { inviteRequired: true, errorText: "" }],
  [refusal(403, "invalid_invite"), { inviteRequired: true, errorText: expect.stringContaining("недействительно") }],
  [refusal(502, "otp_delivery_failed", { available_channels: ["sms"] }), { failedAvailableChannels: ["sms"] }],
  [refusal(502, "otp_delivery_failed"), { failedAvailableChannels: [] }],
  [offline, { errorText: expect.stringContaining("Нет связи"), statusText: expect.stringContaining("номер") }],
  [refusal(429, "otp_resend_not_ready"), { errorText: RATE_LIMITED_TEXT, statusText: RATE_LIMITED_TEXT }],
])(
  "a refused request for a code stays on the phone step, and another number starts afresh (%#)",
  async (answer, outcome) => {
    const { server, signIn, shown } = await atPhoneStep();
    server.answer(REQUEST, answer);
    await signIn.requestLoginCode();
    expect(shown()).toMatchObject({ authStep: "phone", busy: false, ...outcome });
    signIn.changePhone("+7");
    expect(shown()).toMatchObject({ inviteRequired: false, failedAvailableChannels: null, errorText: "" });
  },
);

test("a refused resend takes the server's wait and channels, and keeps the code that was sent", async () => {
  const { server, signIn, shown } = await atPhoneStep();
  await signIn.requestLoginCode();
  server.answer("POST /v1/auth/resend-otp", refusal(429, "slow_down", { retry_after_seconds: 75 }));
  await signIn.resendLoginCode("sms");
  expect(secondsUntil(shown().otpRetryAt, serverNow())).toBe(75);
  server.answer("POST /v1/auth/resend-otp", offline);
  await signIn.resendLoginCode("sms");
  expect(shown()).toMatchObject({ errorText: expect.stringContaining("Нет связи"), statusText: "" });
  server.answer(
    "POST /v1/auth/resend-otp",
    refusal(422, "otp_channel_unavailable", { available_channels: ["otp_call"] }),
  );
  await signIn.resendLoginCode("sms");
  expect(shown().requestState).toMatchObject({ request_id: "r", available_channels: ["otp_call"] });
  expect(shown().authStep).toBe("verify");
});
