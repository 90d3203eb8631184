import { minutesAndSeconds } from "../../core/dates/durationTexts.ts";
import { countOf } from "../../look/plural.ts";
import type { AuthenticatorChallenge, OtpChallenge } from "../../records/session.ts";
import { signInStepHint } from "./stepTexts.ts";

export function otpChannelLabel(channel: string | undefined): string {
  switch (channel) {
    case "vk":
      return "VK";
    case "flash_call":
      return "флеш-звонок";
    case "otp_call":
      return "звонок с кодом";
    default:
      return "SMS";
  }
}

export function describeOtpDelivery({ delivery_channel, expires_in_seconds }: OtpChallenge): string {
  if (delivery_channel === "otp_call") return "Вам поступит звонок, во время которого робот озвучит код для входа.";
  const life = countOf(expires_in_seconds, ["секунду", "секунды", "секунд"]);
  return `Код отправлен через ${otpChannelLabel(delivery_channel)}. Он будет действовать ${life}.`;
}

export function describeAuthenticatorChallenge({ status }: AuthenticatorChallenge): string {
  switch (status) {
    case "pending_verification":
      return "Номер ожидает ручной проверки. После подтверждения повторите вход через Authenticator.";
    case "setup_required":
      return "Добавьте Велмо в приложение-аутентификатор и введите код.";
    default:
      return signInStepHint("authenticator");
  }
}

/** Whole seconds, rounded up and never below 0. */
export function secondsUntil(deadline: number | null, now: number): number {
  return deadline === null ? 0 : Math.max(Math.ceil((deadline - now) / 1000), 0);
}

export function describeResendWait(seconds: number): string {
  if (seconds <= 0) return "Можно запросить новый код.";
  return `Повторная отправка через ${minutesAndSeconds(seconds)}.`;
}
