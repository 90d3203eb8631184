import type { ApiErrorBody } from "./errorBody.ts";

export const RATE_LIMITED_TEXT = "Слишком много попыток. Подождите немного и попробуйте снова.";

const TEXT_BY_CODE = new Map([
  ["invalid_phone", "Введите корректный номер телефона."],
  ["otp_limit_reached", "Слишком много запросов кода. Попробуйте позже."],
  ["invalid_otp", "Неверный код подтверждения."],
  ["expired_otp", "Срок действия кода истек. Запросите новый код."],
  ["expired_authenticator", "Срок действия проверки истек. Запросите вход заново."],
  ["invalid_device", "Не удалось зарегистрировать устройство."],
  ["invalid_profile_name", "Введите имя и фамилию. Каждое поле должно быть не длиннее 80 символов."],
  ["invalid_photo", "Не удалось загрузить фото профиля. Выберите PNG, JPEG, GIF, WebP, HEIC или HEIF."],
  ["sticker_normalizer_required", "Для анимированных Telegram-стикеров нужен сервис нормализации TGS."],
  ["space_suspended", "Пространство приостановлено из-за неоплаченного баланса"],
  ["tariff_user_limit_exceeded", "Текущий тариф не позволяет добавить столько участников. Выберите тариф выше."],
  ["member_add_payment_required", "Для добавления участников нужна оплата."],
  [
    "free_tariff_space_limit_exceeded",
    "Пользователь уже состоит в пространстве на бесплатном тарифе. На бесплатном тарифе можно быть участником только одного пространства.",
  ],
  ["llm_quota_exceeded", "LLM-токены закончились. Пополните баланс токенов или перейдите на тариф выше."],
  ["robokassa_not_configured", "Оплата картой пока не настроена."],
]);

export function apiErrorMessage(body: ApiErrorBody, path: string, status: number): string {
  const { code = "", message = "", error = "" } = body;
  const resource = path.replace(/^\/+|\?.*/g, "");
  return (
    TEXT_BY_CODE.get(code) ||
    message.trim().replace(/^api\s+\/v1\//i, () => `${resource}: `) ||
    error.trim() ||
    `Request failed with status ${status}`
  );
}

export function nonJsonResponseMessage(path: string, text: string): string {
  const trimmed = text.trim();
  if (!/^<(!doctype html|html)/i.test(trimmed)) return trimmed || "Server returned a non-JSON response";
  const words = stripHtmlMarkup(trimmed);
  return `API ${path} returned HTML instead of JSON${words && `: ${words}`}`;
}

export function stripHtmlMarkup(html: string): string {
  return html
    .replace(/<(script|style)\b[\s\S]*?<\/\1\s*>/gi, "")
    .replace(/<[^>]*>/g, " ")
    .replace(/\s+/g, " ")
    .trim();
}
