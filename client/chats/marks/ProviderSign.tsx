import { useId } from "react";
import { glyph } from "../../look/icons/glyph.tsx";
import { PhoneFillGlyph as SipGlyph } from "../../look/icons/glyphs.ts";
import { bridgeProviderShortLabel } from "./bridgeProviderShortLabel.ts";

const TelegramGlyph = glyph({
  solid:
    "M19.3 4.3L2.6 10.9c-.9.4-.9 1.3 0 1.6l4 1.3 9.6-6-7.3 7.4v4.4l3-2.7 4.3 3.1c.7.5 1.5.2 1.7-.6l3-13.7c.2-1.1-.6-1.8-1.6-1.4z",
});

export function ProviderSign({ provider }: { provider: string }) {
  if (provider === "telegram") return <TelegramGlyph />;
  if (provider === "sip") return <SipGlyph />;
  if (provider === "max") return <MaxLogoGlyph />;
  return <span>{bridgeProviderShortLabel(provider)}</span>;
}

function MaxLogoGlyph() {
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
