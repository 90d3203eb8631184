import { messageOf } from "../../../shared/untrusted.ts";
import { hasErrorStatus } from "../../core/requests/ApiRequestError.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import { countOf } from "../../look/plural.ts";
import type { OAuthConnection } from "../../records/account.ts";

const PROVIDERS = new Map([
  ["google-calendar", { label: "Google Calendar", glyph: "G" }],
  ["yandex-calendar", { label: "Yandex Calendar", glyph: "Я" }],
  ["bitrix24", { label: "Bitrix24", glyph: "B" }],
]);

export function oauthProviderLabel(provider: string): string {
  return PROVIDERS.get(provider)?.label ?? (provider || "OAuth");
}

export function oauthProviderGlyph(provider: string): string {
  return PROVIDERS.get(provider)?.glyph ?? "O";
}

export function isRevoked({ status }: { status?: string }): boolean {
  return status === "revoked";
}

export function describeOAuthConnectionUsage(connection: OAuthConnection): string {
  if (isRevoked(connection)) return "Отключено";
  const count = connection.usage_count ?? 0;
  return count > 0 ? countOf(count, ["агент", "агента", "агентов"]) : "Не используется";
}

export function describeOAuthConnectionsError(error: unknown): string {
  if (hasErrorStatus(error, 404) || /^Failed to fetch$|404|not found/.test(messageOf(error).trim())) {
    return "Подключённые аккаунты пока недоступны. Проверьте, что gateway запущен с последней версией.";
  }
  return describeFailure(error, "Не удалось загрузить подключения.");
}
