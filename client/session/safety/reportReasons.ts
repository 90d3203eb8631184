import type { ReportReason } from "../../records/moderation.ts";

/** In the order in which they are offered. */
export const reportReasonLabels: Record<ReportReason, string> = {
  harassment: "Травля или оскорбления",
  hate: "Разжигание ненависти",
  sexual_content: "Материалы сексуального характера",
  child_safety: "Безопасность детей",
  violence_or_threats: "Насилие или угрозы",
  spam_or_fraud: "Спам или мошенничество",
  illegal_content: "Незаконный контент",
  privacy_or_personal_data: "Персональные данные или приватность",
  unsafe_ai_output: "Небезопасный ответ AI",
  other: "Другое",
};

export function reportReasonOptions(targetIsAI: boolean): ReportReason[] {
  return targetIsAI ? ["unsafe_ai_output", "other"] : (Object.keys(reportReasonLabels) as ReportReason[]);
}
