import { classNames } from "../../look/classNames.ts";
import { findProvider, normalizeBridgeProvider } from "./providers.tsx";
import "./BridgeBadge.css";

/** Names the external channel through which a chat or a person is reached. */
export function BridgeBadge({ provider, compact }: { provider?: string | null; compact?: boolean }) {
  const normalized = normalizeBridgeProvider(provider);
  if (!normalized) return null;
  const { title = "Внешнее подключение", short = "Ext", Icon } = findProvider(normalized) ?? {};
  return (
    <span
      className={classNames("bridgeBadge", compact && "bridgeBadge-compact")}
      data-provider={normalized}
      role="img"
      aria-label={title}
      title={title}
    >
      {Icon ? <Icon /> : <span>{short}</span>}
    </span>
  );
}
