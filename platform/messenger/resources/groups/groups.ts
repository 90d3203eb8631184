import type { ConversationActionResult } from "../../../../client/records/conversationDetails.ts";
import { setPhoto, uploadedPhoto } from "../../accounts/photos.ts";
import { displayName } from "../../accounts/users.ts";
import { announceGroupDetails } from "../../chats/announcements.ts";
import { callerSeat, canAddMembers, canLeave, findSeat, type Seat } from "../../chats/membership.ts";
import { Refusal } from "../../http/replies.ts";
import type { RequestBody } from "../../http/requestBody.ts";
import { pageLimit, type SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import type { Conversation } from "../../organisation.ts";
import { searchForm } from "../../searchForm.ts";
import { timeText } from "../../timeText.ts";
import { managedGroupRecord } from "../spaces/spaceRecords.ts";
import { tellOutsideManagers } from "../spaces/spaceRules.ts";
import {
  addMembers,
  canReceiveOwnership,
  detailsRecord,
  dismissMember,
  groupSeat,
  memberRecord,
  requireHandPicked,
  requireManager,
  requireOwner,
  titleOf,
} from "./groupRules.ts";

/** A group or channel that exists: its details, its members and its owner. */
export function groups(messenger: Messenger): void {
  const { organisation } = messenger;

  /** A change that takes a manager of the group, and that all members hear of. */
  function managerRoute(
    pattern: string,
    change: (seat: Seat, request: SignedRequest) => void,
    requireAllowed = requireManager,
  ): void {
    messenger.route(pattern, (request) => {
      const seat = callerSeat(organisation, request);
      requireAllowed(seat);
      change(seat, request);
      announceGroupDetails(messenger, seat.conversation);
      tellOutsideManagers(messenger, seat.conversation);
      return detailsRecord(organisation, seat);
    });
  }

  function namedSeat(conversation: Conversation, userId: string): Seat {
    const seat = findSeat(organisation, conversation.id, userId);
    if (!seat) throw new Refusal(404, "member_not_found", "Этот человек уже не участник.");
    return seat;
  }

  function transferOwnership(seat: Seat, body: RequestBody) {
    requireOwner(seat);
    if (body.text("expected_owner_user_id") !== seat.member.user.id) {
      throw new Refusal(409, "group_owner_changed", "Владелец уже сменился. Откройте страницу заново.");
    }
    const heir = namedSeat(seat.conversation, body.text("target_user_id")).member;
    if (!canReceiveOwnership(heir)) {
      throw new Refusal(400, "invalid_owner", "Этот участник не может стать владельцем. Выберите другого.");
    }
    heir.role = "owner";
    seat.member.role = "admin";
  }

  function leave(seat: Seat) {
    if (canLeave(seat)) return dismissMember(messenger, seat);
    throw seat.conversation.isPublic
      ? new Refusal(403, "public_group", "Здесь состоят все участники пространства. Можно отключить уведомления.")
      : new Refusal(409, "owner_cannot_leave", "Сначала передайте владение другому участнику.");
  }

  /** The messages stay stored, but without members nobody reaches them. */
  function deleteForAll(seat: Seat) {
    requireOwner(seat);
    const { conversation } = seat;
    for (const member of conversation.members.values()) dismissMember(messenger, { conversation, member });
  }

  messenger.route(
    "GET /v1/conversations/:id/group",
    (request) =>
      managedGroupRecord(organisation, request.param("id"), request.user) ??
      detailsRecord(organisation, groupSeat(organisation, request)),
  );

  messenger.route("GET /v1/conversations/:id/members", (request) => {
    const { query } = request;
    const { conversation } = callerSeat(organisation, request);
    const { members } = conversation;
    const wanted = searchForm(query.get("q") ?? "");
    const controllerKey = query.get("controller_key");
    const found = [...members.values()].filter(({ user }) =>
      controllerKey ? user.controllerKey === controllerKey : searchForm(displayName(user)).includes(wanted),
    );
    const start = Number(query.get("cursor")) || 0;
    const end = start + pageLimit(query, 50);
    return {
      members: found.slice(start, end).map((member) => memberRecord(organisation, conversation, member)),
      member_count: members.size,
      next_cursor: end < found.length ? String(end) : "",
    };
  });

  managerRoute("PATCH /v1/conversations/:id/group", ({ conversation }, { body }) => {
    if (body.has("title")) conversation.title = titleOf(body);
    if (body.has("calls_enabled")) conversation.callsEnabled = body.flag("calls_enabled");
  });

  managerRoute("PUT /v1/conversations/:id/photo", ({ conversation }, { body }) => {
    setPhoto(conversation, uploadedPhoto(messenger.files, body));
  });

  managerRoute(
    "POST /v1/conversations/:id/members",
    ({ conversation }, request) => addMembers(messenger, conversation, request),
    (seat) => canAddMembers(organisation, seat) || requireManager(seat),
  );

  managerRoute("PATCH /v1/conversations/:id/members/:user", (seat, { param, body }) => {
    requireOwner(seat);
    const target = namedSeat(seat.conversation, param("user")).member;
    const role = body.text("role");
    if (target === seat.member) throw new Refusal(403, "forbidden", "Сначала передайте владение другому участнику.");
    if (role !== "admin" && role !== "member") throw new Refusal(400, "invalid_role", "Такой роли нет.");
    target.role = role;
  });

  managerRoute("DELETE /v1/conversations/:id/members/:user", (seat, { param }) => {
    const leaving = namedSeat(seat.conversation, param("user"));
    if (leaving.member.role === "owner") throw new Refusal(403, "forbidden", "Владельца удалить нельзя.");
    if (leaving.member.role === "admin") requireOwner(seat);
    requireHandPicked(seat.conversation, [leaving.member.user]);
    dismissMember(messenger, leaving);
  });

  messenger.route("POST /v1/conversations/:id/group-actions", (request): ConversationActionResult => {
    const seat = groupSeat(organisation, request);
    const action = request.body.text("action");
    if (action === "transfer_ownership") transferOwnership(seat, request.body);
    else if (action === "leave") leave(seat);
    else if (action === "delete_for_all") deleteForAll(seat);
    else throw new Refusal(400, "invalid_group_action", "Такого действия нет.");
    announceGroupDetails(messenger, seat.conversation);
    tellOutsideManagers(messenger, seat.conversation);
    const isDeleted = action === "delete_for_all";
    return {
      conversation_id: seat.conversation.id,
      action,
      completed_at: timeText(Date.now()),
      global_delete: isDeleted,
      conversation_status: isDeleted ? "deleted" : "active",
    };
  });
}
