const SHORT_LABELS = new Map([
  ["webchat", "Web"],
  ["crafttalk", "CT"],
  ["max", "MAX"],
  ["sip", "SIP"],
  ["vk_private_messages", "VK"],
  ["vk_mentions", "VK"],
]);

export function bridgeProviderShortLabel(normalized: string): string {
  return SHORT_LABELS.get(normalized) ?? "Ext";
}
