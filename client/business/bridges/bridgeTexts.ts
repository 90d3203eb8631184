import type { ServiceBridge } from "../../records/serviceBridge.ts";

const STATUSES = new Map([
  ["active", "активен"],
  ["disabled", "выключен"],
  ["error", "ошибка"],
]);

export function bridgeStatusLabel(status: string | undefined): string {
  return STATUSES.get(status ?? "") ?? (status || "статус неизвестен");
}

/** Older settings have "1". */
export function takesAnyExtension(config: ServiceBridge["config"]): boolean {
  return config?.match_any_did === "true" || config?.match_any_did === "1";
}

export function sipBridgeExtensionText(config: ServiceBridge["config"]): string {
  if (takesAnyExtension(config)) return "любой добавочный или без добавочного номера";
  return config?.did_or_extension || "добавочный номер не задан";
}

export function webChatAbilitiesText(config: ServiceBridge["config"] = {}): string {
  return [
    "чат",
    config.calls_enabled === "false" ? "звонки выключены" : "звонки",
    config.uploads_enabled === "false" ? "файлы выключены" : `файлы до ${config.upload_max_mb || 10} МБ`,
    `launcher ${config.launcher || "default"}`,
  ].join(" · ");
}

/** What feeds a queue: its active connections by kind. */
export function queueBridgeSummaryText(bridges: readonly ServiceBridge[], queueId: string): string {
  const own = bridges.filter((bridge) => bridge.status === "active" && bridge.default_space_folder_id === queueId);
  const webChats = own.filter(({ provider }) => provider === "webchat").length;
  const phones = own.filter(({ provider }) => provider === "sip").length;
  const counts = [
    { label: "Webchat", count: webChats },
    { label: "Телефония", count: phones },
    { label: "Другие", count: own.length - webChats - phones },
  ];
  const known = counts.filter(({ count }) => count > 0).map(({ label, count }) => `${label} ${count}`);
  return known.join(" · ") || "нет активных мостов";
}
