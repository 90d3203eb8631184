export interface SecurePreviewState {
  readonly title: string;
  readonly detail: string;
  readonly cardLabel: string;
  readonly busy: boolean;
}

const FAILURES = new Map([
  ["malware_detected", "Обнаружено вредоносное содержимое."],
  ["unsafe_document", "Документ не прошёл проверку безопасности."],
  ["encrypted_document", "Зашифрованные документы не поддерживаются."],
  ["too_large", "Документ превышает безопасные лимиты."],
  ["unsupported_content", "Содержимое документа не поддерживается."],
  ["processing_failed", "Безопасное преобразование не удалось."],
]);

export function describePreviewFailure(code: string): string {
  return FAILURES.get(code) ?? "Причина блокировки или ошибки недоступна.";
}

/** `warns`: the original may be saved, but only after a warning. */
export function describeSecurePreviewState(status: string, failureCode: string, warns = false): SecurePreviewState {
  const reason = describePreviewFailure(failureCode);
  const ended = (title: string, detail = reason, cardLabel = `${title} · ${reason.slice(0, -1)}`) => ({
    title,
    detail,
    cardLabel,
    busy: false,
  });
  switch (status) {
    case "ready":
      return ended("Безопасный предпросмотр", "", "Безопасный предпросмотр");
    case "blocked":
      if (!warns || failureCode === "malware_detected") return ended("Файл заблокирован");
      return ended(
        "Подозрительный файл",
        `${reason} Предпросмотр заблокирован. Исходный файл можно скачать после подтверждения риска.`,
        "Подозрительный файл · скачивание с предупреждением",
      );
    case "failed":
      return ended("Ошибка предпросмотра");
    case "queued":
    case "processing":
      return {
        title: "Готовим безопасный предпросмотр",
        detail: "Файл проверяется и преобразуется в безопасное представление.",
        cardLabel: "Проверяем файл…",
        busy: true,
      };
    default:
      return ended("Предпросмотр недоступен");
  }
}
