import { type ComponentType, useId } from "react";
import { glyph } from "../../look/icons/glyph.tsx";
import { PhoneFillGlyph } from "../../look/icons/glyphs.ts";
import type { BridgeProvider } from "../../records/serviceBridge.ts";

/** An outside channel through which people write or call. */
interface Provider {
  readonly id: BridgeProvider;
  readonly title: string;
  /** Tells the channels of one service apart. */
  readonly name: string;
  /** In the badge of a channel without an icon. */
  readonly short?: string;
  readonly Icon?: ComponentType;
  /** Can be connected in a space's settings. Others are made elsewhere, and edited as bots are. */
  readonly isOffered?: boolean;
}

const TelegramGlyph = glyph({
  solid:
    "M19.3 4.3L2.6 10.9c-.9.4-.9 1.3 0 1.6l4 1.3 9.6-6-7.3 7.4v4.4l3-2.7 4.3 3.1c.7.5 1.5.2 1.7-.6l3-13.7c.2-1.1-.6-1.8-1.6-1.4z",
});

export const PROVIDERS: readonly Provider[] = [
  { id: "telegram", title: "Telegram", name: "Telegram", Icon: TelegramGlyph, isOffered: true },
  { id: "max", title: "MAX", name: "MAX", Icon: MaxLogo, isOffered: true },
  { id: "webchat", title: "Webchat", name: "Webchat", short: "Web", isOffered: true },
  { id: "crafttalk", title: "CraftTalk", name: "CraftTalk", short: "CT", isOffered: true },
  { id: "sip", title: "Телефония (SIP)", name: "Телефония (SIP)", Icon: PhoneFillGlyph, isOffered: true },
  { id: "vk_private_messages", title: "VK", name: "VK личные сообщения", short: "VK" },
  { id: "vk_mentions", title: "VK", name: "VK упоминания", short: "VK" },
];

/** The server sends the name of an external channel as free text. */
export function normalizeBridgeProvider(provider: string | null | undefined): string {
  return (provider ?? "")
    .trim()
    .toLowerCase()
    .replace(/[\s-]+/g, "_");
}

export function findProvider(id: string): Provider | undefined {
  return PROVIDERS.find((provider) => provider.id === id);
}

export function bridgeKindLabel(provider: string): string {
  return findProvider(provider)?.name ?? (provider || "Подключение");
}

function MaxLogo() {
  // With shared ids, every logo would lose its colours when the first one on the page is hidden.
  const id = useId().replaceAll(":", "");
  const [linear, radial] = [`maxLogoGradientA-${id}`, `maxLogoGradientB-${id}`];
  return (
    <svg className="bridgeLogo" viewBox="0 0 1000 1000" aria-hidden>
      <linearGradient id={linear} x1="0" y1="1" x2="1" y2="0">
        <stop stopColor="#3fb8ff" />
        <stop offset="1" stopColor="#9440e0" />
      </linearGradient>
      <radialGradient id={radial} cx="0.1" cy="0.1" r="0.9">
        <stop stopColor="#2440ff" />
        <stop offset="1" stopColor="#2440ff" stopOpacity="0" />
      </radialGradient>
      <rect width="1000" height="1000" rx="280" fill={`url(#${linear})`} />
      <rect width="1000" height="1000" rx="280" fill={`url(#${radial})`} />
      <path
        fill="#fff"
        fillRule="evenodd"
        d="M505 180a320 320 0 1 1-150 603l-115 42-38-222a320 320 0 0 1 303-423zm0 165a155 155 0 1 0 0 310a155 155 0 0 0 0-310z"
      />
    </svg>
  );
}
