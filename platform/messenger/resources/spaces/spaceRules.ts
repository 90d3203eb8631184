import { Refusal } from "../../http/replies.ts";
import type { SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import type { Conversation, Organisation, StoredSpace, User } from "../../organisation.ts";

/** The space that the route names as `:id`. To an outsider it does not exist. */
export function callerSpace(organisation: Organisation, { user, param }: SignedRequest, id = param("id")): StoredSpace {
  const space = organisation.spaces.get(id);
  if (!space?.roles.has(user.id)) throw new Refusal(404, "space_not_found", "Пространство не найдено.");
  return space;
}

export function isSpaceManager(space: StoredSpace, userId: string): boolean {
  const role = space.roles.get(userId);
  return role === "owner" || role === "admin";
}

/** Whoever is in one of its groups without belonging to the space. */
export function isOutsider(space: StoredSpace, { id, agent }: User): boolean {
  return !space.roles.has(id) && agent?.spaceId !== space.id;
}

export function requireSpaceManager(space: StoredSpace, userId: string): void {
  if (isSpaceManager(space, userId)) return;
  throw new Refusal(403, "forbidden", "Это могут только администраторы пространства. Попросите права у владельца.");
}

export function requireSpaceOwner(space: StoredSpace, userId: string): void {
  if (space.ownerId !== userId) throw new Refusal(403, "forbidden", "Это может только владелец пространства.");
}

/** An event for every member, or for those named. Its payload always has `space_id`. */
export function tellSpace(
  { realtime, happenings }: Messenger,
  space: StoredSpace,
  type: string,
  payload: object = {},
  userIds: Iterable<string> = space.roles.keys(),
): void {
  if (type === "space.folders.updated") happenings.emit("spaceChanged", space);
  for (const id of userIds) {
    if (realtime.hasListened(id)) realtime.publish(id, { type, payload: { space_id: space.id, ...payload } });
  }
}

/** The managers of its space who are not in a group get none of its own events. */
export function tellOutsideManagers(messenger: Messenger, { spaceId = "", members }: Conversation): void {
  const space = messenger.organisation.spaces.get(spaceId);
  if (!space) return;
  const outside = space.roles.keys().filter((id) => isSpaceManager(space, id) && !members.has(id));
  tellSpace(messenger, space, "space.chat_links.updated", {}, outside);
}
