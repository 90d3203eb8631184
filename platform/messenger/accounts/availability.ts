import type { Availability, User } from "../organisation.ts";
import { timeText } from "../timeText.ts";

/** A status whose time has run out becomes "available", under a new revision. */
export function currentAvailability(user: User): Availability {
  const { expiresAt, revision } = user.availability;
  if (expiresAt !== undefined && expiresAt <= Date.now()) {
    user.availability = { kind: "available", revision: revision + 1 };
  }
  return user.availability;
}

export function availabilityRecord(user: User) {
  const { kind, message, startsAt, expiresAt, timeZone, revision } = currentAvailability(user);
  return {
    user_id: user.id,
    kind,
    message,
    starts_at: timeText(startsAt),
    expires_at: timeText(expiresAt),
    time_zone: timeZone,
    revision,
  };
}
