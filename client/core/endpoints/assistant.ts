import { apiRequest } from "../requests/apiRequest.ts";
import { route } from "./wire.ts";

export interface TextCorrectionInput {
  text: string;
  languageHint?: string;
  tone?: string;
  targetLanguage?: string;
  shorten?: boolean;
  instructions?: string;
  mode?: "text" | "post";
  conversationId?: string;
}

export function apiCorrectText(token: string, input: TextCorrectionInput, signal?: AbortSignal) {
  return apiRequest<{ corrected_text?: string }>("/v1/text/correct", {
    method: "POST",
    token,
    body: {
      text: input.text,
      language_hint: input.languageHint,
      tone: input.tone,
      target_language: input.targetLanguage,
      shorten: input.shorten,
      instructions: input.instructions,
      mode: input.mode,
      conversation_id: input.conversationId,
    },
    signal,
    timeoutMs: 120_000,
  });
}

export function apiCancelResearchRun(token: string, runId: string) {
  return apiRequest(route`/v1/assistant-v2/research-runs/${runId}/cancel`, { method: "POST", token });
}

export function apiResumeResearchRun(token: string, runId: string) {
  return apiRequest(route`/v1/assistant-v2/research-runs/${runId}/resume`, { method: "POST", token });
}
