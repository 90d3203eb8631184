import { randomUUID } from "node:crypto";
import type { SpaceSnapshot } from "../../../../client/records/space.ts";
import { setPhoto, uploadedPhoto } from "../../accounts/photos.ts";
import { userById } from "../../accounts/users.ts";
import { announceGroupDetails, audience, tellConversation } from "../../chats/announcements.ts";
import { addMember, findSeat } from "../../chats/membership.ts";
import { Refusal } from "../../http/replies.ts";
import type { SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import type { StoredSpace } from "../../organisation.ts";
import { agentsOf, canFindAgent } from "../agents/storedAgent.ts";
import { requireSeats } from "../billing/seats.ts";
import { storedPlans } from "../conferencePlanning/storedPlan.ts";
import { announceConference } from "../conferences/conferenceNews.ts";
import { statusOf, storedConferences } from "../conferences/storedConference.ts";
import { dismissMember, titleOf } from "../groups/groupRules.ts";
import { telephonyOf, telephonyRecord } from "../telephony/storedTelephony.ts";
import { admitToSpace } from "./admission.ts";
import { rosterRecord, snapshotRecord, spaceGroups, spaceRecord } from "./spaceRecords.ts";
import { callerSpace, requireSpaceManager, requireSpaceOwner, tellSpace } from "./spaceRules.ts";

export function suspendSpace(messenger: Messenger, spaceId: string): void {
  const space = messenger.organisation.spaces.get(spaceId);
  if (!space) throw new Error(`There is no space ${spaceId}`);
  space.suspended = true;
  tellSpace(messenger, space, "space.folders.updated");
}

/** A space itself and who is in it. */
export function spaceAdministration(messenger: Messenger): void {
  const { organisation } = messenger;

  /** Who sees which folder follows from the space and its roles, so this is how devices learn of either. */
  const announceSpace = (space: StoredSpace, userIds?: Iterable<string>) =>
    tellSpace(messenger, space, "space.folders.updated", {}, userIds);

  function managerRoute(pattern: string, change: (space: StoredSpace, request: SignedRequest) => void): void {
    messenger.route(pattern, (request) => {
      const space = callerSpace(organisation, request);
      requireSpaceManager(space, request.user.id);
      change(space, request);
      announceSpace(space);
      return snapshotRecord(organisation, space, request.user);
    });
  }

  /** What the leaver owned goes to the owner of the space. */
  function dismiss(space: StoredSpace, userId: string) {
    space.roles.delete(userId);
    // First, since the leaver's screen keeps the last notice, which should be that of the space.
    withdrawFromMeetings(space, userId);
    for (const conversation of spaceGroups(organisation, space)) {
      const member = conversation.members.get(userId);
      if (!member) continue;
      dismissMember(messenger, { conversation, member });
      if (member.role === "owner") {
        addMember(conversation, userById(organisation, space.ownerId));
        const heir = conversation.members.get(space.ownerId);
        if (heir) heir.role = "owner";
      }
      announceGroupDetails(messenger, conversation);
    }
    const user = userById(organisation, userId);
    for (const agent of agentsOf(organisation, space.id)) {
      // Only its creator can replace the token, which the leaver knows.
      if (agent.agent.creatorId === userId) agent.agent.creatorId = space.ownerId;
      const seat = findSeat(organisation, user.directChatIds.get(agent.id) ?? "", userId);
      if (seat && !canFindAgent(organisation, user, agent)) dismissMember(messenger, seat);
    }
    // Nobody could change an account of somebody who is gone.
    for (const { record } of telephonyOf(messenger, space).accounts) {
      if (record.user_id === userId) record.user_id = space.ownerId;
    }
    announceSpace(space, [userId]);
  }

  /** Or the leaver would be called to each of them, and come in without being let in. */
  function withdrawFromMeetings({ id, ownerId }: StoredSpace, userId: string) {
    for (const conference of storedConferences(messenger).values()) {
      const isTheirs = conference.creator.id === userId && !conference.reusable;
      if (conference.spaceId !== id || !(conference.invitedIds.delete(userId) || isTheirs)) continue;
      if (isTheirs) conference.creator = userById(organisation, ownerId);
      const plan = storedPlans(messenger).get(conference.id);
      for (const invitation of plan?.invitations ?? []) {
        if (invitation.userId === userId) invitation.status = "revoked";
      }
      // Those that are over are no news.
      if (["planned", "ongoing"].includes(statusOf(conference))) {
        const payload = { conference_id: conference.id, title: conference.title, revision: plan?.revision };
        messenger.realtime.publish(userId, { type: "conference.planned.cancelled", payload });
      }
      announceConference(messenger, conference);
    }
  }

  function otherMember(space: StoredSpace, { user, param }: SignedRequest): string {
    const id = param("user");
    if (!space.roles.has(id)) throw new Refusal(404, "member_not_found", "Этот человек уже не участник пространства.");
    if (id === space.ownerId || id === user.id) {
      throw new Refusal(403, "forbidden", "С владельцем пространства и с собой этого сделать нельзя.");
    }
    return id;
  }

  /** Every chat of the space bears its title and photo. */
  function announceLook(space: StoredSpace) {
    for (const group of spaceGroups(organisation, space)) {
      for (const seat of audience(messenger, group)) tellConversation(messenger, seat);
    }
  }

  messenger.route("GET /v1/spaces", ({ user }) => ({
    spaces: [...organisation.spaces.values()].filter(({ roles }) => roles.has(user.id)).map(spaceRecord),
  }));

  messenger.route("POST /v1/spaces", ({ user, body }) => {
    const members = body.texts("member_ids").map((id) => userById(organisation, id));
    const space: StoredSpace = {
      id: randomUUID(),
      title: titleOf(body),
      description: "",
      ownerId: user.id,
      createdAt: Date.now(),
      photoVersion: 0,
      roles: new Map([[user.id, "owner"]]),
      folders: [],
    };
    organisation.spaces.set(space.id, space);
    admitToSpace(messenger, space, members);
    announceSpace(space);
    return snapshotRecord(organisation, space, user);
  });

  messenger.route("GET /v1/spaces/:id", (request): SpaceSnapshot => {
    const space = callerSpace(organisation, request);
    const telephony = telephonyRecord(messenger, space, request.user);
    return { ...snapshotRecord(organisation, space, request.user), telephony };
  });

  messenger.route("GET /v1/spaces/:id/members", (request) =>
    rosterRecord(organisation, callerSpace(organisation, request), request.user),
  );

  managerRoute("PATCH /v1/spaces/:id", (space, { body }) => {
    if (body.has("title")) space.title = titleOf(body);
    if (body.has("description")) space.description = body.text("description");
    if (body.has("public_service_enabled")) space.publicServiceEnabled = body.flag("public_service_enabled");
    announceLook(space);
  });

  managerRoute("PUT /v1/spaces/:id/photo", (space, { body }) => {
    setPhoto(space, uploadedPhoto(messenger.files, body));
    announceLook(space);
  });

  managerRoute("DELETE /v1/spaces/:id/photo", (space) => {
    setPhoto(space, undefined);
    announceLook(space);
  });

  managerRoute("POST /v1/spaces/:id/members", (space, { body }) => {
    const users = body.texts("user_ids").map((id) => userById(organisation, id));
    requireSeats(messenger, space, users);
    admitToSpace(messenger, space, users);
  });

  managerRoute("PATCH /v1/spaces/:id/members/:user", (space, request) => {
    requireSpaceOwner(space, request.user.id);
    const role = request.body.text("role");
    if (role !== "admin" && role !== "member") throw new Refusal(400, "invalid_role", "Такой роли нет.");
    const userId = otherMember(space, request);
    space.roles.set(userId, role);
    // What the person may do in each group follows the role.
    for (const conversation of spaceGroups(organisation, space)) {
      const member = conversation.members.get(userId);
      if (member) tellConversation(messenger, { conversation, member });
    }
  });

  managerRoute("DELETE /v1/spaces/:id/members/:user", (space, request) => dismiss(space, otherMember(space, request)));

  messenger.route("POST /v1/spaces/:id/leave", (request) => {
    const space = callerSpace(organisation, request);
    if (space.ownerId === request.user.id) {
      throw new Refusal(
        409,
        "owner_cannot_leave",
        "Владелец не может покинуть пространство: его можно только удалить.",
      );
    }
    dismiss(space, request.user.id);
    announceSpace(space);
    return { space: spaceRecord(space) };
  });

  messenger.route("POST /v1/spaces/:id/delete", (request) => {
    const space = callerSpace(organisation, request);
    requireSpaceOwner(space, request.user.id);
    for (const conversation of spaceGroups(organisation, space)) {
      for (const member of conversation.members.values()) dismissMember(messenger, { conversation, member });
    }
    organisation.spaces.delete(space.id);
    announceSpace(space);
    return { space: spaceRecord(space) };
  });
}
