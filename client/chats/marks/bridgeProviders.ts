const PROVIDERS = new Map<string, { title: string; shortLabel?: string }>([
  ["telegram", { title: "Telegram" }],
  ["webchat", { title: "Webchat", shortLabel: "Web" }],
  ["crafttalk", { title: "CraftTalk", shortLabel: "CT" }],
  ["max", { title: "MAX", shortLabel: "MAX" }],
  ["sip", { title: "Телефония (SIP)", shortLabel: "SIP" }],
  ["vk_private_messages", { title: "VK", shortLabel: "VK" }],
  ["vk_mentions", { title: "VK", shortLabel: "VK" }],
]);

/** The server sends the name of an external channel as free text. */
export function normalizeBridgeProvider(provider: string | null | undefined): string {
  return (provider ?? "")
    .trim()
    .toLowerCase()
    .replace(/[\s-]+/g, "_");
}

export function bridgeProviderTitle(normalized: string): string {
  return PROVIDERS.get(normalized)?.title ?? "Внешнее подключение";
}

export function bridgeProviderShortLabel(normalized: string): string {
  return PROVIDERS.get(normalized)?.shortLabel ?? "Ext";
}
