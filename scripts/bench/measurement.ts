import type { Browser } from "playwright";

/** What every measurement is given. */
export interface Stage {
  browser: Browser;
  /** A production build of the client, which a measurement may add files to. */
  clientDir: string;
}

export interface Figure {
  value: number;
  floor: number;
  /** What a reader needs to judge the two numbers. */
  note?: string;
}

export type Sampler = (round: number) => Promise<number>;

export interface Rounds {
  /** Thrown away: the first runs of any code go into compiling it. */
  warmUp: number;
  counted: number;
}

/** The median of each sampler. They take turns and another one begins each round, so that a busy spell hits all alike. */
export async function takeTurns<Name extends string>(
  samplers: Record<Name, Sampler>,
  { warmUp, counted }: Rounds,
): Promise<Record<Name, number>> {
  const sides = (Object.keys(samplers) as Name[]).map((name) => ({ name, samples: [] as number[] }));
  for (let round = 0; round < warmUp + counted; round++) {
    const first = round % sides.length;
    for (const { name, samples } of [...sides.slice(first), ...sides.slice(0, first)]) {
      const sample = await samplers[name](round);
      if (round >= warmUp) samples.push(sample);
    }
  }
  return Object.fromEntries(sides.map(({ name, samples }) => [name, median(samples)])) as Record<Name, number>;
}

export function median(samples: readonly number[]): number {
  const sorted = samples.toSorted((a, b) => a - b);
  const middle = (sorted.length - 1) / 2;
  return ((sorted[Math.floor(middle)] ?? NaN) + (sorted[Math.ceil(middle)] ?? NaN)) / 2;
}
