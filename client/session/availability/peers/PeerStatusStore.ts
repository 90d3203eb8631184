/*
 * Keeps an entry for each known user and merges three inputs into it: batch answers, pushed events
 * and the passing of deadlines. Each input changes entries through `put`, which notes whether a
 * status object was replaced and arms the shared timer, and is closed by `commit`, which reports
 * to the outlets once for the whole input. Revision floors turn away statuses older than one
 * already seen. Deadlines and barriers are measured with `performance.now()`, so `requestStart`
 * must be too.
 */
import { CallActivityTracker } from "../../../core/presence/CallActivityTracker.ts";
import { MAX_TIMER_DELAY_MS } from "../../../core/scheduling/abortableDelay.ts";
import type { PeerStatus, PeerStatusBatch } from "../../../records/status.ts";
import type { CallActivityEvent, PresenceEvent, StatusEvent } from "../statusEvents.ts";
import { expirePeer, fetchedPeer, mergePresence, nextDeadline, withStatusEvent, type Peer } from "./peerStatusRules.ts";
import type { RevisionFloors } from "./revisionFloors.ts";

export interface PeerStatusOutlets {
  /** Some status reads differently now. */
  changed(): void;
  /** `force`: an answer that is on its way may already be out of date. */
  refresh(userIds: readonly string[], force: boolean): void;
  /**
   * Gets just the floors raised since the last commit, not the whole map.
   */
  persistFloors(raised: RevisionFloors): void;
}

/** What is known of other people's statuses, in whatever order answers and events come, and for no longer than allowed. */
export class PeerStatusStore {
  private readonly outlets: PeerStatusOutlets;
  private readonly peers = new Map<string, Peer>();
  /** Answers to requests that began by then are older than a loss of visibility. */
  private readonly barriers = new Map<string, number>();
  private readonly calls = new CallActivityTracker();
  private floors: RevisionFloors = new Map();
  private raisedFloors: RevisionFloors = new Map();
  private untold = false;
  private timer: { id: ReturnType<typeof setTimeout>; at: number } | undefined;

  constructor(outlets: PeerStatusOutlets) {
    this.outlets = outlets;
  }

  statusOf(userId: string): PeerStatus | undefined {
    return this.peers.get(userId)?.status;
  }

  /**
   * A user of whom nothing is held counts as due: the fallback makes the test `horizon <=
   * horizon`.
   */
  isDue(userId: string, horizon: number): boolean {
    return (this.peers.get(userId)?.timing.refreshAt ?? horizon) <= horizon;
  }

  reset(floors: RevisionFloors): void {
    this.disarm();
    this.floors = floors;
    this.barriers.clear();
    this.calls.clear();
    for (const userId of this.peers.keys()) this.put(userId, undefined);
    this.commit();
  }

  /**
   * A user who was asked for but is absent from the answer is hidden. One whose revision lies
   * below the floor keeps the entry held so far; an equal revision is let in, because it still
   * brings fresh deadlines.
   */
  applyBatch(userIds: readonly string[], batch: PeerStatusBatch, requestStart: number): void {
    const anchor = { anchorRequestStart: requestStart, anchorServerTime: Date.parse(batch.server_time) };
    const answers = new Map(batch.statuses?.map((status) => [status.user_id, status]));
    for (const userId of userIds) {
      // With a barrier at 5000, answers to requests begun at 4000 or 5000 are skipped for this
      // user; one begun at 5001 counts.
      if (requestStart <= (this.barriers.get(userId) ?? -Infinity)) continue;
      const status = answers.get(userId);
      if (!status) this.hide(userId, requestStart);
      else if ((status.status_revision ?? 0) >= this.floorOf(userId)) {
        const reported = status.kind === "away" ? undefined : status.call_activity;
        const call_activity = this.calls.snapshot(
          userId,
          reported,
          requestStart,
          anchor.anchorServerTime,
          performance.now(),
        );
        const activityEnd = call_activity && this.calls.deadline(userId);
        this.raiseFloor(userId, status.status_revision);
        this.put(userId, fetchedPeer({ ...status, call_activity }, anchor, activityEnd, Math.random()));
      }
    }
    this.commit();
  }

  applyPeerStatusEvent(event: StatusEvent): void {
    const userId = event.user_id;
    const isNews = this.raiseFloor(userId, event.status_revision);
    if (!isNews && !event.replayed) return;
    const held = event.replayed ? undefined : this.peers.get(userId);
    const peer = held && withStatusEvent(held, event, performance.now());
    if (peer) this.calls.invalidate(userId, performance.now());
    this.put(userId, peer);
    this.commit();
    // An away status shows neither presence nor a call, so the event is enough. Anything else, a
    // dropped entry included, has to be asked for.
    if (peer?.status.kind !== "away") this.outlets.refresh([userId], true);
  }

  applyPeerPresenceEvent(event: PresenceEvent): void {
    const held = event.replayed ? undefined : this.peers.get(event.user_id);
    const peer = held && mergePresence(held, event, performance.now());
    this.put(event.user_id, peer);
    this.commit();
    if (!peer) this.outlets.refresh([event.user_id], true);
  }

  /** The event only says that something has changed: what holds now comes with the refresh. */
  applyPeerCallActivityEvent({
    user_id: userId,
    status_revision = 0,
    call_activity,
    replayed,
  }: CallActivityEvent): void {
    if (status_revision < this.floorOf(userId)) return;
    if (!this.calls.invalidate(userId, performance.now(), call_activity?.revision, replayed)) return;
    const held = this.peers.get(userId);
    // The spread makes a new status object, which is how `put` notices the change.
    if (held) this.put(userId, { ...held, status: { ...held.status, call_activity: undefined } });
    this.commit();
    this.outlets.refresh([userId], true);
  }

  revokePeerStatusVisibility(userId: string): void {
    this.hide(userId, performance.now());
    this.commit();
  }

  private expirePeerStatuses(): void {
    // The fired timer must be forgotten first: `wakeBy` would take its past `at` for an earlier
    // wake-up and arm nothing.
    this.disarm();
    const now = performance.now();
    const dueIds: string[] = [];
    for (const [userId, held] of this.peers) {
      const { peer, due } = expirePeer(held, now);
      this.put(userId, peer);
      if (due) dueIds.push(userId);
    }
    this.commit();
    this.outlets.refresh(dueIds, false);
  }

  private hide(userId: string, since: number): void {
    this.calls.invalidate(userId, since);
    this.barriers.set(userId, Math.max(this.barriers.get(userId) ?? since, since));
    this.put(userId, undefined);
  }

  private floorOf(userId: string): number {
    return this.floors.get(userId) ?? 0;
  }

  /**
   * True only for a strictly higher revision. With a floor of 3, a 3 gives false and a 4 gives
   * true; a missing revision counts as 0.
   */
  private raiseFloor(userId: string, revision = 0): boolean {
    if (!Number.isSafeInteger(revision) || revision <= this.floorOf(userId)) return false;
    this.floors.set(userId, revision);
    this.raisedFloors.set(userId, revision);
    return true;
  }

  private put(userId: string, peer: Peer | undefined): void {
    // Compared by identity, and before the map changes, while the old status can still be read.
    // Once set, `untold` stays true until the next commit.
    this.untold ||= peer?.status !== this.statusOf(userId);
    if (!peer) return void this.peers.delete(userId);
    this.peers.set(userId, peer);
    this.wakeBy(nextDeadline(peer.timing));
  }

  private commit(): void {
    const { raisedFloors, untold } = this;
    // Both are emptied before the outlets are called, so a call back into the store from there
    // starts with its own account.
    this.raisedFloors = new Map();
    this.untold = false;
    if (raisedFloors.size > 0) this.outlets.persistFloors(raisedFloors);
    if (untold) this.outlets.changed();
  }

  /** One timer serves all deadlines. It only ever moves closer, so that an event needs no look at the other peers. */
  private wakeBy(at: number): void {
    if (this.timer && this.timer.at <= at) return;
    this.disarm();
    // Rounded up so that the timer does not aim short of the deadline. A capped delay only wakes
    // the sweep early, and its puts arm the timer again.
    const delay = Math.min(Math.ceil(at - performance.now()), MAX_TIMER_DELAY_MS);
    this.timer = { at, id: setTimeout(() => this.expirePeerStatuses(), Math.max(delay, 0)) };
  }

  private disarm(): void {
    clearTimeout(this.timer?.id);
    this.timer = undefined;
  }
}
