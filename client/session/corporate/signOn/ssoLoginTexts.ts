import type { SsoPurpose } from "../client/ssoConnection.ts";
import type { SsoFlowPhase } from "./ssoFlow.ts";

export const SSO_LABELS: Record<SsoPurpose, { entry: string; heading: string; saveAgain: string; back: string }> = {
  login: {
    entry: "Войти через компанию",
    heading: "Корпоративный вход",
    saveAgain: "Продолжить вход",
    back: "Вернуться к способам входа",
  },
  link: {
    entry: "Подключить корпоративный вход",
    heading: "Подключение корпоративного входа",
    saveAgain: "Обновить способы входа",
    back: "Вернуться к способам входа",
  },
  reauthenticate: {
    entry: "Подтвердить корпоративный вход",
    heading: "Подтверждение входа",
    saveAgain: "Продолжить вход",
    back: "Вернуться в профиль",
  },
};

export function describeSsoPhase(phase: SsoFlowPhase): string {
  if (phase === "recovery") return "Для продолжения нужен новый вход в аккаунт.";
  if (phase === "choose") return "Выберите рабочую учётную запись. Вход откроется в отдельном окне браузера.";
  return "Подтвердите вход на странице вашей организации, затем вернитесь в Велмо.";
}

export function ssoChoiceHint(purpose: SsoPurpose, required: boolean): string {
  if (purpose === "reauthenticate") {
    return "Подтвердите ту же рабочую учётную запись, через которую вы вошли на этом устройстве. Аккаунт и чаты сохранятся; текущая сессия будет заменена. Сроки входа на других устройствах не изменятся.";
  }
  if (purpose === "link") {
    return "Рабочая учётная запись будет привязана к вашему текущему аккаунту. Чаты и телефон сохранятся. Нужен вход по телефону, Authenticator или через компанию не более пяти минут назад. Вход по QR-коду не подходит.";
  }
  return required
    ? "На этом сервере обязателен корпоративный вход. Для доступа к прежнему аккаунту нужна заранее подключённая рабочая учётная запись."
    : "Корпоративный вход может открыть отдельный аккаунт. Для существующего аккаунта используйте привычный способ входа.";
}
