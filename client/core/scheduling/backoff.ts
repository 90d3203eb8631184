/** 1, 2, 4, 8, then 15 seconds, spread. */
export function backoffWithJitter(attempt: number, random = Math.random()): number {
  return jitteredDelay(Math.min(15_000, 1000 * 2 ** attempt), random);
}

/** Spread by a fifth either way, so that all who lost the same server don't return in the same instant. */
export function jitteredDelay(ms: number, random = Math.random()): number {
  return Math.round(ms * (0.8 + 0.4 * random));
}
