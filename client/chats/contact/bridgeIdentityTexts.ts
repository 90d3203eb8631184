import type { ExternalIdentity } from "../../records/conversation.ts";

const MOST_DETAILS = 4;

export function bridgeIdentityName({ display_name, username, provider_user_id }: ExternalIdentity): string {
  return display_name || (username ? `@${username}` : provider_user_id);
}

export function bridgeIdentityCaption(
  { bridge_title, signed }: ExternalIdentity,
  providerName = "Подключение",
): string {
  return [providerName, bridge_title, signed && "проверен"].filter(Boolean).join(" · ");
}

export function describeBridgeIdentity(identity: ExternalIdentity): string {
  const { email, phone, metadata, provider_user_id: userId, provider_chat_id: chatId } = identity;
  const pairs = Object.entries(metadata ?? {}).map(([key, value]) => key && value && `${key}: ${value}`);
  const details = [email, phone, ...pairs].filter(Boolean).slice(0, MOST_DETAILS);
  return [...details, `ID ${userId}`, ...(chatId && chatId !== userId ? [`чат ${chatId}`] : [])].join(" · ");
}
