import { announceGroupDetails } from "../../chats/announcements.ts";
import { addMember } from "../../chats/membership.ts";
import { Refusal } from "../../http/replies.ts";
import type { SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import type { Conversation, Member, StoredSpace } from "../../organisation.ts";
import { addMembers } from "../groups/groupRules.ts";
import { groupListsRecord, groupWithMembers, snapshotRecord, spaceGroups } from "./spaceRecords.ts";
import {
  callerSpace,
  isSpaceManager,
  requireSpaceManager,
  requireSpaceOwner,
  tellOutsideManagers,
} from "./spaceRules.ts";

interface GroupInSpace {
  space: StoredSpace;
  group: Conversation;
}

/** Groups and channels as their space reaches them: its managers need not be in the chat. */
export function spaceGroupRoutes(messenger: Messenger): void {
  const { organisation } = messenger;

  function namedGroup(request: SignedRequest): GroupInSpace {
    const { user, param } = request;
    const space = callerSpace(organisation, request);
    const group = spaceGroups(organisation, space).find(({ id }) => id === param("group"));
    if (group && (group.members.has(user.id) || isSpaceManager(space, user.id))) return { space, group };
    throw new Refusal(404, "group_not_found", "Группа не найдена.");
  }

  function changeRoute(pattern: string, change: (place: GroupInSpace, request: SignedRequest) => void): void {
    messenger.route(pattern, (request) => {
      const { space, group } = namedGroup(request);
      change({ space, group }, request);
      announceGroupDetails(messenger, group);
      tellOutsideManagers(messenger, group);
      return snapshotRecord(organisation, space, request.user);
    });
  }

  messenger.route("GET /v1/spaces/:id/groups", (request) =>
    groupListsRecord(organisation, callerSpace(organisation, request), request.user),
  );

  messenger.route("GET /v1/spaces/:id/groups/:group", (request) => {
    const { space, group } = namedGroup(request);
    return groupWithMembers(organisation, space, group, request.user);
  });

  changeRoute("POST /v1/spaces/:id/groups/:group/members", (place, request) => {
    requireEitherManager(place, request.user.id);
    addMembers(messenger, place.group, request);
  });

  changeRoute("PATCH /v1/spaces/:id/groups/:group/members/:user", (place, { user, param, body }) => {
    requireEitherManager(place, user.id);
    const target = memberOf(place.group, param("user"));
    const role = body.text("role");
    if (target.role === "owner") throw new Refusal(403, "forbidden", "Сначала передайте владение другому участнику.");
    if (role !== "admin" && role !== "member") throw new Refusal(400, "invalid_role", "Такой роли нет.");
    target.role = role;
  });

  changeRoute("POST /v1/spaces/:id/groups/:group/become-admin", ({ space, group }, { user }) => {
    requireSpaceManager(space, user.id);
    addMember(group, user);
    const member = memberOf(group, user.id);
    if (member.role === "member") member.role = "admin";
  });

  changeRoute("POST /v1/spaces/:id/groups/:group/take-ownership", ({ space, group }, { user }) => {
    requireSpaceOwner(space, user.id);
    const heir = memberOf(group, user.id);
    for (const member of group.members.values()) if (member.role === "owner") member.role = "admin";
    heir.role = "owner";
  });
}

function memberOf({ members }: Conversation, userId: string): Member {
  const member = members.get(userId);
  if (!member) throw new Refusal(404, "member_not_found", "Этот человек не участник группы.");
  return member;
}

function requireEitherManager({ space, group }: GroupInSpace, userId: string): void {
  if ((group.members.get(userId)?.role ?? "member") === "member") requireSpaceManager(space, userId);
}
