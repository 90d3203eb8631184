import type { Message } from "../../records/message.ts";

/** A voice note, or the recording of a conference. */
export type Transcribed = Pick<
  Message,
  "transcript_status" | "transcript_reason_code" | "transcript_error_message" | "transcript_retry_eligible"
>;

const REASONS = new Map([
  [
    "transcription_source_too_large",
    "Расшифровка пропущена: размер исходного файла превышает установленный лимит. Запись можно прослушать или посмотреть.",
  ],
  ["invalid_source", "Не удалось прочитать файл записи для расшифровки."],
  ["source_changed", "Исходный файл изменился. Расшифровка недоступна."],
  ["source_deleted", "Исходный файл записи больше недоступен для расшифровки."],
  ["no_audio", "Расшифровка недоступна: в записи нет звуковой дорожки."],
  ["no_speech", "В записи не обнаружена речь."],
  ["video_transcription_disabled", "Расшифровка видео отключена администратором. Видео доступно для просмотра."],
  ["blocked_by_tariff", "Расшифровка недоступна на текущем тарифе."],
  ["recording_ineligible", "Запись не соответствует условиям автоматической расшифровки."],
]);

const PREPARATION_TEXTS = new Map([
  ["queued", "Подготовка файла расшифровки в очереди"],
  ["processing", "Расшифровка улучшается, сводка создаётся"],
  ["failed", "Не удалось подготовить файл расшифровки"],
]);

export function transcriptReasonText(record: Transcribed): string {
  const known = REASONS.get(record.transcript_reason_code ?? "");
  if (known) return known;
  if (record.transcript_status === "skipped") return "Расшифровка пропущена. Запись остаётся доступной.";
  return record.transcript_error_message?.trim() || "Не удалось расшифровать запись.";
}

/** A failure may be retried unless the server says no; what it skipped, only when it says yes. */
export function canRetryTranscript({ transcript_status, transcript_retry_eligible }: Transcribed): boolean {
  if (transcript_status === "failed") return transcript_retry_eligible !== false;
  return transcript_status === "skipped" && transcript_retry_eligible === true;
}

/** What becomes of a conference's recording after the meeting. Empty once the transcript is in the chat. */
export function recapPreparationText({
  transcript_message_id,
  summary_status,
}: {
  transcript_message_id?: string;
  summary_status?: string;
}): string {
  if (transcript_message_id) return "";
  return PREPARATION_TEXTS.get(summary_status ?? "") ?? "";
}
