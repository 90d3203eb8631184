import { type ReactNode, useSyncExternalStore } from "react";
import { lazyView } from "../../../frame/layout/lazyView.tsx";
import { getSessionRecoverySnapshot, subscribeSessionRecovery } from "../../../core/recovery/sessionRecovery.ts";

const SessionRecoveryScreen = lazyView(
  async () => (await import("./SessionRecoveryScreen.tsx")).SessionRecoveryScreen,
  <div className="gate canvas" />,
);

/** While a refused corporate session is being recovered, the application is not mounted at all. */
export function SessionRecoveryGate({ children }: { children: ReactNode }) {
  const snapshot = useSyncExternalStore(subscribeSessionRecovery, getSessionRecoverySnapshot);
  if (!snapshot) return children;
  return <SessionRecoveryScreen {...snapshot} />;
}
