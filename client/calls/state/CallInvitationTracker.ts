import type { Call, InvitationResolution } from "../../records/call.ts";
import type { Conference } from "../../records/conference.ts";
import { defineResource } from "../../runtime/runtime.ts";

/**
 * Snapshots come by several roads, late and out of order. This remembers the newest invitation seen and the newest one
 * resolved, so that what was answered or declined never rings again.
 */
export class CallInvitationTracker {
  readonly #seen = new Map<string, number>();
  readonly #resolved = new Map<string, number>();

  acceptSnapshot(call: Call, userId: string): boolean {
    const own = call.participants.find(({ user_id }) => user_id === userId);
    if (!own) return true;
    return this.#accept(keyOf(userId, call.id, false), own.invitation_generation, own.state === "ringing");
  }

  acceptConferenceSnapshot(conference: Conference, userId: string): boolean {
    const { active_session_id: sessionId, current_user_invitation_generation: generation } = conference;
    if (!sessionId) return true;
    const rings = conference.current_user_invitation_state === "ringing";
    return this.#accept(keyOf(userId, sessionId, true), generation, rings);
  }

  /** Tells whether the resolution concerns the newest invitation. */
  resolve({ call_id, conference_session_id, recipient_user_id, invitation_generation }: InvitationResolution): boolean {
    const key = keyOf(recipient_user_id, conference_session_id || call_id || "", Boolean(conference_session_id));
    const generation = invitation_generation || 1;
    this.#resolved.set(key, Math.max(this.#resolved.get(key) ?? 0, generation));
    return generation >= (this.#seen.get(key) ?? 0);
  }

  isResolved(userId: string, id: string, generation = 1, conference = false): boolean {
    return generation <= (this.#resolved.get(keyOf(userId, id, conference)) ?? 0);
  }

  #accept(key: string, generation = 1, rings: boolean): boolean {
    const resolved = this.#resolved.get(key) ?? 0;
    if (generation < Math.max(this.#seen.get(key) ?? 0, resolved) || (rings && generation <= resolved)) return false;
    this.#seen.set(key, generation);
    return true;
  }
}

export const callInvitations = defineResource("callInvitations", "account", () => new CallInvitationTracker());

function keyOf(userId: string, id: string, conference: boolean): string {
  return `${userId}:${conference ? "conference" : "call"}:${id}`;
}
