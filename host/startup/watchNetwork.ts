import { networkInterfaces } from "node:os";

const LOOK_EVERY_MS = 5000;

/**
 * A VPN that comes up, or a change of network, leaves open sockets dead without a word to either end: the page would
 * wait for minutes for news that cannot come. The shell has no event for it.
 */
export function watchNetwork(onChange: () => void): void {
  let known = ownAddresses();
  setInterval(() => {
    const now = ownAddresses();
    if (now === known) return;
    known = now;
    onChange();
  }, LOOK_EVERY_MS).unref();
}

/** Of IPv4 alone: those of IPv6 also change by themselves, for privacy. */
function ownAddresses(): string {
  return Object.values(networkInterfaces())
    .flat()
    .flatMap((found) => (found?.family === "IPv4" ? found.address : []))
    .join();
}
