import type { CallActivity } from "../../records/status.ts";

/** All times are readings of the monotonic clock, so a wrong system clock does no harm. */
interface Entry {
  /** The highest revision heard of. */
  floor: number;
  /** Replies to requests that began by then are older than a known change. */
  barrier: number;
  /** When the newest applied request began. */
  request: number;
  shown?: { activity: CallActivity; deadline: number };
}

const MAX_TRUST_MS = 60_000;

/** Decides for each user whether "on a call" may be shown and until when, in whatever order replies and events come. */
export class CallActivityTracker {
  private readonly entries = new Map<string, Entry>();

  /** Applies the reply to a status read. `serverTime` is the reply's own, in milliseconds since the epoch. */
  snapshot(
    key: string,
    activity: CallActivity | null | undefined,
    requestStart: number,
    serverTime: number,
    now: number,
  ): CallActivity | undefined {
    const entry = this.entry(key);
    if (requestStart <= entry.barrier || requestStart < entry.request) return this.current(key, now);
    entry.request = requestStart;
    if (activity && !(Number.isSafeInteger(activity.revision) && activity.revision >= entry.floor)) {
      return this.current(key, now);
    }
    entry.shown = undefined;
    if (activity && isPlausible(activity, serverTime)) {
      const lifetime = Math.min(MAX_TRUST_MS, Date.parse(activity.valid_until ?? "") - serverTime);
      entry.floor = activity.revision;
      entry.shown = { activity, deadline: requestStart + lifetime };
    }
    return this.current(key, now);
  }

  /** Notes a change. One whose revision is not news is refused, unless forced. */
  invalidate(key: string, barrierTime: number, revision?: number, force = false): boolean {
    const entry = this.entry(key);
    if (revision !== undefined) {
      if (!Number.isSafeInteger(revision) || revision < 0 || (!force && revision <= entry.floor)) return false;
      entry.floor = Math.max(entry.floor, revision);
    }
    entry.barrier = Math.max(entry.barrier, barrierTime);
    entry.shown = undefined;
    return true;
  }

  current(key: string, now: number): CallActivity | undefined {
    const shown = this.entries.get(key)?.shown;
    return shown && shown.deadline > now ? shown.activity : undefined;
  }

  deadline(key: string): number | undefined {
    return this.entries.get(key)?.shown?.deadline;
  }

  clear(): void {
    this.entries.clear();
  }

  private entry(key: string): Entry {
    const entry = this.entries.get(key) ?? { floor: 0, barrier: -Infinity, request: -Infinity };
    this.entries.set(key, entry);
    return entry;
  }
}

function isPlausible(activity: CallActivity, serverTime: number): boolean {
  const observedAt = Date.parse(activity.observed_at ?? "");
  const knownKind = activity.kind === "on_call" || activity.kind === "none";
  return (
    knownKind &&
    Number.isFinite(serverTime) &&
    observedAt <= serverTime &&
    observedAt < Date.parse(activity.valid_until ?? "")
  );
}
