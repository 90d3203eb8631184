import type { BotCommands, BotComposerState } from "../../records/botKeyboard.ts";
import { apiRequest } from "../requests/apiRequest.ts";
import { formQuery, query } from "./wire.ts";

export function apiGetBotComposer(token: string, conversationId: string) {
  return apiRequest<BotComposerState>(`/v1/telegram/composer${query({ conversation_id: conversationId })}`, { token });
}

export function apiGetBotCommands(token: string, conversationId: string, languageCode: string) {
  const search = formQuery({ conversation_id: conversationId, language_code: languageCode.slice(0, 2) });
  return apiRequest<BotCommands[]>(`/v1/telegram/commands${search}`, { token });
}

export function apiSendBotCallback(token: string, conversationId: string, messageId: string, data: string) {
  return apiRequest<{ text?: string; show_alert?: boolean }>("/v1/telegram/callback", {
    method: "POST",
    token,
    body: { conversation_id: conversationId, message_id: messageId, data },
    timeoutMs: 16_000,
  });
}
