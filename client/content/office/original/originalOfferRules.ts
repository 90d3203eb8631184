import type { AttachmentPreview } from "../../../records/message.ts";

export interface OriginalOffer {
  readonly name: string;
  readonly question: string;
  /** The file has not passed the check, and the server wants to hear that the user knows. */
  readonly warns: boolean;
}

const SUSPICIOUS: OriginalOffer = {
  name: "Скачать подозрительный исходный файл",
  question:
    "В документе обнаружены подозрительные элементы. Исходный файл может быть опасен. Скачать его на свой риск?",
  warns: true,
};
const UNCHECKED: OriginalOffer = {
  name: "Скачать непроверенный исходный файл",
  question:
    "Проверка безопасности или преобразование файла не завершились. Безопасность исходного файла неизвестна. Скачать его на свой риск?",
  warns: true,
};
const ORDINARY: OriginalOffer = {
  name: "Скачать исходный файл",
  question: "Скачать исходный Office-файл? Открывайте его только в полностью обновлённом приложении.",
  warns: false,
};

export function originalOffer(preview: AttachmentPreview | undefined): OriginalOffer | undefined {
  if (preview?.original_download_allowed !== true || preview.failure_code === "malware_detected") return undefined;
  const warns = preview.original_download_requires_warning === true;
  if (preview.status === "blocked") return warns ? SUSPICIOUS : undefined;
  return warns ? UNCHECKED : ORDINARY;
}
