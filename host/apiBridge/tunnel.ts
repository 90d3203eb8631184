import type { Duplex } from "node:stream";
import type { BridgeActivity } from "./bridgeActivity.ts";

const IDLE_MS = 70_000;
const CLOSE_GRACE_MS = 2000;

/** Relays raw bytes both ways until a side ends or the server falls silent. */
export function connectTunnel(activity: BridgeActivity, client: Duplex, upstream: Duplex): void {
  const pair = [client, upstream] as const;
  let timer = setTimeout(dispose, IDLE_MS).unref();
  let closing = false;

  // Only the server counts: local typing must not keep a dead connection alive.
  function onServerData(): void {
    if (!closing) timer.refresh();
  }

  // The pipes get a moment to pass on what is buffered, such as the closing frames.
  function onEnd(): void {
    if (closing) return;
    closing = true;
    clearTimeout(timer);
    timer = setTimeout(dispose, CLOSE_GRACE_MS).unref();
  }

  function dispose(): void {
    if (!activity.tunnels.delete(pair)) return;
    clearTimeout(timer);
    upstream.off("data", onServerData);
    for (const socket of pair) socket.unpipe().off("end", onEnd).destroy();
  }

  activity.tunnels.add(pair);
  client.pipe(upstream).pipe(client);
  upstream.on("data", onServerData);
  for (const socket of pair) socket.on("end", onEnd).on("close", dispose).on("error", dispose);
}
