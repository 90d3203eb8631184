// The device's clock may be wrong by minutes, or with a wrong time zone by hours, and nobody notices. So whatever the
// server has timed is compared with the server's time.

/** Replies tell only the second that has begun. */
const SECOND_MS = 1000;
const TOLERANCE_MS = 5000;

/** What the server's, the device's and the page's own clock showed when a reply last told the server's time. */
let told: { server: number; device: number; page: number } | undefined;

/** Of a reply that no cache has held. Another origin may keep its time to itself. */
export function hearServerTime({ headers }: Response): void {
  const server = Date.parse(headers.get("Date") ?? "") + SECOND_MS;
  if (!Number.isNaN(server)) told = { server, device: Date.now(), page: performance.now() };
}

export function isServerTimeKnown(): boolean {
  return told !== undefined;
}

/** In milliseconds. Until a reply has told it, by the device's clock. */
export function serverNow(): number {
  const now = Date.now();
  if (!told) return now;
  // Nobody sets the page's clock, so it knows when the device's is right, or has been put right.
  const isRight = Math.abs(told.server + performance.now() - told.page - now) <= TOLERANCE_MS;
  // But it may stand still while the computer sleeps.
  return isRight ? now : told.server + now - told.device;
}

/** The same moment by the device's clock, for a window that hears nothing of the server. */
export function byDeviceClock(serverTime: string | undefined): string | undefined {
  const time = Date.parse(serverTime ?? "") - serverNow() + Date.now();
  return Number.isNaN(time) ? undefined : new Date(time).toISOString();
}
