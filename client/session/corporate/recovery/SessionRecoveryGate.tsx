import { lazy, type ReactNode, Suspense, useSyncExternalStore } from "react";
import { getSessionRecoverySnapshot, subscribeSessionRecovery } from "../../../core/recovery/sessionRecovery.ts";

const SessionRecoveryScreen = lazy(async () => ({
  default: (await import("./SessionRecoveryScreen.tsx")).SessionRecoveryScreen,
}));

/** While a refused corporate session is being recovered, the application is not mounted at all. */
export function SessionRecoveryGate({ children }: { children: ReactNode }) {
  const snapshot = useSyncExternalStore(subscribeSessionRecovery, getSessionRecoverySnapshot);
  if (!snapshot) return children;
  return (
    <Suspense fallback={<div className="gate canvas" />}>
      <SessionRecoveryScreen {...snapshot} />
    </Suspense>
  );
}
