import { lazyView } from "../../frame/layout/lazyView.tsx";
import { classNames } from "../../look/classNames.ts";
import { bridgeProviderTitle, normalizeBridgeProvider } from "./bridgeProviders.ts";
import "./BridgeBadge.css";

// Without its sign the badge still has its colour and its name.
const ProviderSign = lazyView(
  async () => (await import("./ProviderSign.tsx")).ProviderSign,
  null,
  () => null,
);

/** Names the external channel through which a chat or a person is reached. */
export function BridgeBadge({ provider, compact }: { provider?: string | null; compact?: boolean }) {
  const normalized = normalizeBridgeProvider(provider);
  if (!normalized) return null;
  const title = bridgeProviderTitle(normalized);
  return (
    <span
      className={classNames("bridgeBadge", compact && "bridgeBadge-compact")}
      data-provider={normalized}
      role="img"
      aria-label={title}
      title={title}
    >
      <ProviderSign provider={normalized} />
    </span>
  );
}
