const TITLES = new Map([
  ["telegram", "Telegram"],
  ["webchat", "Webchat"],
  ["crafttalk", "CraftTalk"],
  ["max", "MAX"],
  ["sip", "Телефония (SIP)"],
  ["vk_private_messages", "VK"],
  ["vk_mentions", "VK"],
]);

/** The server sends the name of an external channel as free text. */
export function normalizeBridgeProvider(provider: string | null | undefined): string {
  return (provider ?? "")
    .trim()
    .toLowerCase()
    .replace(/[\s-]+/g, "_");
}

export function bridgeProviderTitle(normalized: string): string {
  return TITLES.get(normalized) ?? "Внешнее подключение";
}
