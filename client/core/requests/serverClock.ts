// The server's deadlines are counted on the page's own clock, which nobody sets: the device's may be wrong, or be put
// right while somebody waits.

/** Replies tell only the second that has begun. */
const SECOND_MS = 1000;
const TOLERANCE_MS = 5 * SECOND_MS;

/** How far the server's time is ahead of `performance.now()`. Until a reply has told it, by the device's clock. */
let lead: number | undefined;
let isTold = false;

/** Of a reply that no cache has held. Another origin may keep its time to itself. */
export function hearServerTime({ headers }: Response): void {
  const told = Date.parse(headers.get("Date") ?? "") + SECOND_MS - performance.now();
  if (Number.isNaN(told)) return;
  isTold = true;
  if (Math.abs(told - serverLead()) > TOLERANCE_MS) lead = told;
}

export function isServerTimeKnown(): boolean {
  return isTold;
}

/** As a time of `performance.now()`. */
export function deadlineOf(serverTime: string): number {
  return Date.parse(serverTime) - serverLead();
}

function serverLead(): number {
  return (lead ??= Date.now() - performance.now());
}
