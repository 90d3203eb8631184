import type { SpaceGroupEntry, SpaceRole } from "../../records/space.ts";
import { hasErrorStatus } from "../requests/ApiRequestError.ts";
import { rateLimitPauseMs } from "../requests/retryAfter.ts";
import { abortableDelay } from "../scheduling/abortableDelay.ts";

export interface GroupTarget {
  spaceId: string;
  conversationId: string;
  /** The user's role in the space. */
  role?: SpaceRole;
  /** The user is a member of the group. */
  joined: boolean;
}

type GroupRead = (target: GroupTarget, signal: AbortSignal) => Promise<SpaceGroupEntry>;

/** Managers of a space may read any of its groups; other members only those they are in, by another endpoint. */
export interface GroupRoads {
  manager: GroupRead;
  member: GroupRead;
}

interface Load {
  target: GroupTarget;
  abort: AbortController;
  result: Promise<SpaceGroupEntry | undefined>;
}

const FAILURE_PAUSE_MS = 30_000;

/** Loads the details of groups one at a time, and does not ask again where that would be in vain. */
export class GroupPermissionLoader {
  private readonly roads: GroupRoads;
  private readonly now: () => number;
  private readonly loads = new Map<string, Load>();
  private readonly blockedUntil = new Map<string, number>();
  private cooldownUntil = { manager: 0, member: 0 };
  private scope = "";
  private tail: Promise<unknown> = Promise.resolve();

  constructor(roads: GroupRoads, now = () => Date.now()) {
    this.roads = roads;
    this.now = now;
  }

  /** New permissions void all loads and refusals, but not a rate limit. Tells whether they were new. */
  configure(scope: string): boolean {
    if (scope === this.scope) return false;
    this.scope = scope;
    this.abortLoads(() => true);
    this.blockedUntil.clear();
    this.tail = Promise.resolve();
    return true;
  }

  reset(): void {
    this.configure("");
    this.cooldownUntil = { manager: 0, member: 0 };
  }

  invalidate(spaceId: string, conversationId?: string): void {
    this.abortLoads((target) => isTargetIn(target, spaceId, conversationId));
  }

  /** Never fails: whatever goes wrong, the answer is nothing. */
  async load(target: GroupTarget): Promise<SpaceGroupEntry | undefined> {
    const road = target.role === "owner" || target.role === "admin" ? "manager" : "member";
    if (!this.scope || (road === "member" && !target.joined)) return undefined;
    const key = `${road}:${target.spaceId}:${target.conversationId}`;
    const underWay = this.loads.get(key);
    if (underWay) return underWay.result;
    if (this.now() < (this.blockedUntil.get(key) ?? 0)) return undefined;

    const abort = new AbortController();
    const result = this.tail.then(() => this.read(road, key, target, abort.signal));
    this.loads.set(key, { target, abort, result });
    this.tail = result;
    return result;
  }

  private async read(road: keyof GroupRoads, key: string, target: GroupTarget, signal: AbortSignal) {
    try {
      signal.throwIfAborted();
      while (this.now() < this.cooldownUntil[road]) await abortableDelay(this.cooldownUntil[road] - this.now(), signal);
      const details = await this.roads[road](target, signal);
      return signal.aborted ? undefined : details;
    } catch (error) {
      if (signal.aborted) return undefined;
      if (hasErrorStatus(error, 429)) this.cooldownUntil[road] = this.now() + rateLimitPauseMs(error);
      else this.blockedUntil.set(key, hasErrorStatus(error, 403, 404) ? Infinity : this.now() + FAILURE_PAUSE_MS);
      return undefined;
    } finally {
      if (!signal.aborted) this.loads.delete(key);
    }
  }

  private abortLoads(matches: (target: GroupTarget) => boolean): void {
    for (const [key, load] of this.loads) {
      if (!matches(load.target)) continue;
      load.abort.abort();
      this.loads.delete(key);
    }
  }
}

/** Without a conversation, every group of the space matches. */
export function isTargetIn(target: Partial<GroupTarget>, spaceId: string, conversationId?: string): boolean {
  return target.spaceId === spaceId && (!conversationId || target.conversationId === conversationId);
}
