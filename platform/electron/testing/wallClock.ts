/**
 * When a moment of `performance.now()` was, in milliseconds since the epoch and finer than `Date.now()`, to compare
 * those of two processes. Both read the clock anew for each moment, since the system may set it right in between. It
 * also runs in pages.
 */
export function wallClock(moment = performance.now()): number {
  const started = Date.now();
  let turn = started;
  while (turn === started) turn = Date.now();
  return moment + turn - performance.now();
}
