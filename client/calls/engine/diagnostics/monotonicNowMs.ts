/** The time base of all call measurements: unlike the wall clock, it never jumps. */
export function monotonicNowMs(): number {
  return Math.floor(performance.now());
}
