import type { MeetingRecap, RecapTopic, RecapTopicRange, RecapTurn } from "../../records/recap.ts";

/** Finds turns and their topics without a walk through hours of talk. */
export class RecapIndex {
  readonly #turns: readonly RecapTurn[];
  readonly #positions: ReadonlyMap<string, number>;
  /** By position: the earliest start from there on. It never falls, so it can be bisected. */
  readonly #earliestFrom: number[] = [];
  readonly #topics: (RecapTopic | undefined)[] = [];

  constructor({ turns, recap }: MeetingRecap) {
    this.#turns = turns;
    this.#positions = new Map(turns.map(({ id }, position) => [id, position]));
    let earliest = Infinity;
    for (let position = turns.length - 1; position >= 0; position--) {
      earliest = Math.min(earliest, turns[position]?.start_seconds ?? Infinity);
      this.#earliestFrom[position] = earliest;
    }
    for (const topic of recap.topics) {
      for (const { first, last } of topic.ranges) {
        const end = this.#positions.get(last) ?? -1;
        for (let position = this.#positions.get(first) ?? Infinity; position <= end; position++) {
          this.#topics[position] ??= topic;
        }
      }
    }
  }

  turn(id: string | undefined): RecapTurn | undefined {
    return this.#turns[this.#positions.get(id ?? "") ?? -1];
  }

  /** The last turn that has begun by then. */
  turnAt(seconds: number): RecapTurn | undefined {
    let [from, to] = [0, this.#turns.length];
    while (from < to) {
      const middle = (from + to) >> 1;
      if ((this.#earliestFrom[middle] ?? Infinity) <= seconds) from = middle + 1;
      else to = middle;
    }
    return this.#turns[from - 1];
  }

  topicOf(turnId: string | undefined): RecapTopic | undefined {
    return this.#topics[this.#positions.get(turnId ?? "") ?? -1];
  }

  /** Without stretches of its own, a topic begins at the first turn that one of its items names. */
  rangesOf({ ranges, items }: RecapTopic): readonly RecapTopicRange[] {
    if (ranges.length > 0) return ranges;
    const named = items.flatMap(({ turn_ids }) => turn_ids.flatMap((id) => this.#positions.get(id) ?? []));
    const first = this.#turns[Math.min(...named)];
    return first ? [{ first: first.id, last: first.id }] : [];
  }
}
