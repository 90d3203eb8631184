import { currentAvailability } from "../accounts/availability.ts";
import type { Messenger } from "../messenger.ts";
import type { User } from "../organisation.ts";
import { PEOPLE } from "./facts.ts";

/** A made-up colleague at work whom the server may speak for, since nobody is really here under that name. */
export function isMadeUpAndAway({ settings, closing, realtime }: Messenger, user: User): boolean {
  return (
    settings.answers &&
    !closing.aborted &&
    !user.isVirtual &&
    Object.values(PEOPLE).some(({ id }) => id === user.id) &&
    realtime.socketCount(user.id) === 0 &&
    currentAvailability(user).kind === "available"
  );
}
