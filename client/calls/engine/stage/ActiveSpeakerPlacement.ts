export interface PlacementRequest {
  now: number;
  identities: readonly string[];
  speaking: readonly string[];
  visible: ReadonlySet<string>;
  /** Those who must not move. */
  protected: ReadonlySet<string>;
  /** How many tiles the first row holds. */
  firstRow: number;
  /** Who is shown in the first row, when that is not the beginning of the order. */
  slots?: readonly string[];
  enabled: boolean;
}

interface Speaker {
  identity: string;
  intervals: { start: number; end: number }[];
  lastSpoke: number;
  promotedAt: number;
}

const WINDOW_MS = 2000;
/** Less than this within the window is a cough, not a turn. */
const TURN_MS = 800;
const STILL_SPEAKING_MS = 1000;
const SWAP_PAUSE_MS = 1000;
const PROMOTION_MS = 8000;

/** Swaps those who speak out of sight into the first row, and moves nobody else. */
export class ActiveSpeakerPlacement {
  #order: readonly string[] = [];
  readonly #speakers = new Map<string, Speaker>();
  #speaking: ReadonlySet<string> = new Set();
  #observedAt = 0;
  #swappedAt = -Infinity;

  get order(): readonly string[] {
    return this.#order;
  }

  observe(now: number, identities: readonly string[], speaking: readonly string[]): void {
    this.#order = followIdentities(this.#order, identities);
    const present = new Set(identities);
    for (const identity of this.#speakers.keys()) if (!present.has(identity)) this.#speakers.delete(identity);
    for (const identity of identities) {
      const speaker = this.#speakers.get(identity) ?? {
        identity,
        intervals: [],
        lastSpoke: -Infinity,
        promotedAt: -Infinity,
      };
      this.#speakers.set(identity, speaker);
      if (this.#speaking.has(identity)) {
        const last = speaker.intervals.at(-1);
        if (last?.end === this.#observedAt) last.end = now;
        else speaker.intervals.push({ start: this.#observedAt, end: now });
      }
      if (this.#speaking.has(identity) || speaking.includes(identity)) speaker.lastSpoke = now;
      speaker.intervals = speaker.intervals.filter(({ end }) => now - end < WINDOW_MS);
    }
    this.#speaking = new Set(speaking);
    this.#observedAt = now;
  }

  /** Those who have the floor. */
  qualified(now: number): string[] {
    const spoken = ({ intervals }: Speaker) =>
      intervals.reduce((sum, { start, end }) => sum + Math.max(0, end - Math.max(start, now - WINDOW_MS)), 0);
    return [...this.#speakers.values()]
      .filter((speaker) => now - speaker.lastSpoke <= STILL_SPEAKING_MS && spoken(speaker) >= TURN_MS)
      .map(({ identity }) => identity);
  }

  visibleWithoutCamera(identity: string, now: number): boolean {
    const speaker = this.#speakers.get(identity);
    if (!speaker) return false;
    return this.#speaking.has(identity) || now - speaker.lastSpoke <= WINDOW_MS || isNewlyPromoted(speaker, now);
  }

  place(request: PlacementRequest): readonly string[] {
    const { now, firstRow } = request;
    this.observe(now, request.identities, request.speaking);
    if (!request.enabled || now - this.#swappedAt < SWAP_PAUSE_MS) return this.#order;

    const movable = (identities: readonly string[]) =>
      identities.flatMap((identity) => (request.protected.has(identity) ? [] : (this.#speakers.get(identity) ?? [])));
    const candidates = movable(this.qualified(now))
      .filter(({ identity }) => !request.visible.has(identity))
      .sort((a, b) => compare(b.lastSpoke, a.lastSpoke) || compare(a.identity, b.identity));
    const slots = movable(request.slots ?? this.#order.slice(0, firstRow))
      .filter(({ identity }) => !this.#speaking.has(identity))
      .sort(
        (a, b) =>
          Number(isNewlyPromoted(a, now)) - Number(isNewlyPromoted(b, now)) ||
          compare(a.lastSpoke, b.lastSpoke) ||
          compare(a.identity, b.identity),
      );

    for (const candidate of candidates.slice(0, Math.max(1, firstRow))) {
      const slot = slots.shift();
      if (!slot) break;
      const [from, to] = [this.#order.indexOf(candidate.identity), this.#order.indexOf(slot.identity)];
      this.#order = this.#order.with(to, candidate.identity).with(from, slot.identity);
      candidate.promotedAt = now;
      this.#swappedAt = now;
    }
    return this.#order;
  }
}

/** The order without those who left, and with newcomers at its end. */
export function followIdentities(order: readonly string[], identities: readonly string[]): string[] {
  const present = new Set(identities);
  return [...new Set([...order.filter((identity) => present.has(identity)), ...identities])];
}

function isNewlyPromoted({ promotedAt }: Speaker, now: number): boolean {
  return now - promotedAt <= PROMOTION_MS;
}

/** Not a difference: two who never spoke would give NaN. */
function compare<T extends number | string>(a: T, b: T): number {
  return Number(a > b) - Number(a < b);
}
