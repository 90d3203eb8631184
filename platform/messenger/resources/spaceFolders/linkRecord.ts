import type { ConversationSummary } from "../../../../client/records/conversation.ts";
import { photoAddress } from "../../accounts/photos.ts";
import { nameFor, userById } from "../../accounts/users.ts";
import { conversationRecord, peerFields } from "../../chats/conversationRecord.ts";
import { listedSeats } from "../../chats/membership.ts";
import type { Organisation, StoredSpace, User } from "../../organisation.ts";
import { seesLink, type SpaceLink } from "./storedFolders.ts";

export interface PlacedLink {
  space: StoredSpace;
  link: SpaceLink;
}

export function visibleLinks(organisation: Organisation, user: User): PlacedLink[] {
  return [...organisation.spaces.values()].flatMap((space) =>
    (space.links ?? []).filter((link) => seesLink(space, link, user.id)).map((link) => ({ space, link })),
  );
}

/** A link opens even a private agent to those who see it. */
export function isLinkedFor(organisation: Organisation, target: User, user: User): boolean {
  return visibleLinks(organisation, user).some(({ link }) => link.targetUserId === target.id);
}

/** The user's own chat with the link's target; only a name and a picture until they have one. */
export function linkRecord(organisation: Organisation, user: User, { space, link }: PlacedLink): ConversationSummary {
  const target = userById(organisation, link.targetUserId);
  const [seat] = listedSeats(organisation, user, [user.directChatIds.get(target.id) ?? ""]);
  return {
    ...(seat ? conversationRecord(organisation, seat) : peerFields(target)),
    id: link.id,
    type: "dm",
    title: nameFor(user, target),
    space_id: space.id,
    space_title: space.title,
    space_avatar_url: photoAddress("spaces", space),
    space_avatar_version: space.photoVersion,
    space_link_id: link.id,
    space_link_kind: "target_user",
    space_link_added_by: link.addedById,
    hidden_from_space: link.hiddenFromSpace,
    open_conversation_id: seat?.conversation.id,
    open_target_user_id: target.id,
    pin_state: link.pins.filter(({ ownerId }) => !ownerId || ownerId === user.id).map(({ pin }) => pin),
  };
}
