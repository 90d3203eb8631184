import type { User } from "../organisation.ts";

/** A block parts both ways: neither can write to the other or see their status. */
export function areBlocked(one: User, other: User): boolean {
  return Boolean(one.blockedAt?.has(other.id) || other.blockedAt?.has(one.id));
}
