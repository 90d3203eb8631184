import { preferencesOf } from "../../accounts/ownProfile.ts";
import { announceGroupDetails, tellConversation } from "../../chats/announcements.ts";
import { addMember } from "../../chats/membership.ts";
import type { Messenger } from "../../messenger.ts";
import type { StoredSpace, User } from "../../organisation.ts";
import { endWaiting } from "../billing/seats.ts";
import { spaceGroups } from "./spaceRecords.ts";

/** Whoever joins a space joins its public groups too. */
export function admitToSpace(messenger: Messenger, space: StoredSpace, users: readonly User[]): void {
  const newcomers = users.filter(({ id }) => !space.roles.has(id));
  for (const { id } of newcomers) space.roles.set(id, "member");
  endWaiting(messenger, space, newcomers);
  for (const group of spaceGroups(messenger.organisation, space).filter(({ isPublic }) => isPublic)) {
    const joining = newcomers.filter(({ id, isVirtual }) => !isVirtual && !group.members.has(id));
    for (const user of joining) addMember(group, user);
    for (const member of joining.flatMap(({ id }) => group.members.get(id) ?? [])) {
      member.muted = preferencesOf(messenger, member.user).mute_new_public_space_groups;
      tellConversation(messenger, { conversation: group, member }, "conversation.created");
    }
    announceGroupDetails(messenger, group);
  }
}
