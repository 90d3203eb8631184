/**
 * Milliseconds since the epoch, finer than `Date.now()`. `performance.timeOrigin` would differ by some milliseconds from
 * one process to the next. It also runs in pages.
 */
export function wallClock(): () => number {
  const started = Date.now();
  let turn = started;
  while (turn === started) turn = Date.now();
  const offset = turn - performance.now();
  return () => offset + performance.now();
}
