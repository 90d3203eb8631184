import type { SignInStep } from "../sessionState.ts";

/** May end a status. Like the hint of the phone step, it has no place where the server takes no number. */
export const SIGN_IN_BY_PHONE = "Войдите снова по номеру телефона.";

/** The status line of a step when nothing more particular has to be said. */
export function signInStepHint(step: SignInStep): string {
  switch (step) {
    case "verify":
      return "Введите код, отправленный на ваш номер телефона.";
    case "authenticator":
      return "Введите код из приложения-аутентификатора.";
    case "profile":
      return "Укажите имя, чтобы участники могли вас узнать.";
    default:
      return "Введите номер телефона, чтобы получить код для входа.";
  }
}
