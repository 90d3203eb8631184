import type { Duplex } from "node:stream";

/** What is passing through the local API bridge just now. */
export interface BridgeActivity {
  tunnels: Set<readonly [client: Duplex, upstream: Duplex]>;
  activeResponses: number;
  pendingUpgrades: number;
}

export function createBridgeActivity(): BridgeActivity {
  return { tunnels: new Set(), activeResponses: 0, pendingUpgrades: 0 };
}

export function getBridgeDiagnostics({ tunnels, activeResponses, pendingUpgrades }: BridgeActivity) {
  const sockets = [...tunnels].flat();
  return {
    activeTunnels: tunnels.size,
    activeResponses,
    pendingUpgrades,
    queuedBytes: sockets.reduce((sum, socket) => sum + socket.readableLength + socket.writableLength, 0),
  };
}

/** Returns the function that ends the upgrade's pending state; only its first call counts. */
export function trackPendingUpgrade(activity: BridgeActivity): () => void {
  let pending = true;
  activity.pendingUpgrades += 1;
  return () => {
    if (pending) activity.pendingUpgrades -= 1;
    pending = false;
  };
}
