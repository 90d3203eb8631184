/** 1, 2, 4, 8, then 15 seconds, spread by a fifth either way so that clients don't all come back at once. */
export function backoffWithJitter(attempt: number, random = Math.random()): number {
  return Math.round(Math.min(15_000, 1000 * 2 ** attempt) * (0.8 + 0.4 * random));
}
