import { currentAvailability } from "../accounts/availability.ts";
import type { Messenger } from "../messenger.ts";
import type { User } from "../organisation.ts";
import { PEOPLE, type PersonKey } from "./facts.ts";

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

const FILMED: PersonKey[] = ["aliya", "anna", "denis", "ilya", "olga", "timur"];

/** By user id, the clip that is this person's camera. */
export const PORTRAITS = new Map([
  [PEOPLE.marina.id, "portrait.ivf"],
  ...FILMED.map((key): [string, string] => [PEOPLE[key].id, `portrait-${key}.ivf`]),
]);

/** Only the embedded media server can play people. */
export function canPlayCalls({ settings, closing, media }: Messenger): boolean {
  return settings.answersCalls && media.isEmbedded && !closing.aborted;
}

/** Nobody is spoken for while they are really here. */
export function isPlayedInCalls(messenger: Messenger, user: User): boolean {
  const isFree = currentAvailability(user).kind === "available" && !user.suspended && !user.isVirtual;
  return canPlayCalls(messenger) && isFree && messenger.realtime.socketCount(user.id) === 0;
}
