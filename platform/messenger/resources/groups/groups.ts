import { setPhoto, uploadedPhoto } from "../../accounts/photos.ts";
import { displayName, personRecord, userById } from "../../accounts/users.ts";
import { announceGroupDetails, audience, tell, tellConversation } from "../../chats/announcements.ts";
import { conversationRecord } from "../../chats/conversationRecord.ts";
import {
  addConversation,
  addMember,
  callerSeat,
  canManage,
  isGroup,
  requireRight,
  seatIn,
  type Seat,
} from "../../chats/membership.ts";
import { Refusal } from "../../http/replies.ts";
import type { RequestBody } from "../../http/requestBody.ts";
import { pageLimit, type SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import type { Member } from "../../organisation.ts";
import { searchForm } from "../../searchForm.ts";

const MAX_TITLE_LENGTH = 200;

export function groups(messenger: Messenger): void {
  const { organisation } = messenger;
  const namedUsers = (body: RequestBody) => body.texts("member_ids").map((id) => userById(organisation, id));

  const detailsRecord = (seat: Seat) => ({
    conversation: conversationRecord(organisation, seat),
    members: [...seat.conversation.members.values()].map(memberRecord),
    member_count: seat.conversation.members.size,
  });

  /** A change that takes a manager of the group, and that all members hear of. */
  function managerRoute(pattern: string, change: (seat: Seat, request: SignedRequest) => void): void {
    messenger.route(pattern, (request) => {
      const seat = callerSeat(organisation, request);
      requireRight(canManage(seat));
      change(seat, request);
      announceGroupDetails(messenger, seat.conversation);
      return detailsRecord(seat);
    });
  }

  messenger.route("POST /v1/conversations/group", ({ user, body }) => {
    const spaceId = body.text("space_id") || undefined;
    if (spaceId) requireRight(Boolean(organisation.spaces.get(spaceId)?.roles.has(user.id)));
    const details = { type: "group", title: titleOf(body), spaceId } as const;
    const group = addConversation(organisation, details, [user, ...namedUsers(body)]);
    for (const seat of audience(messenger, group)) tellConversation(messenger, seat, "conversation.created");
    return conversationRecord(organisation, seatIn(organisation, group.id, user.id));
  });

  messenger.route("GET /v1/conversations/:id/group", (request) => {
    const seat = callerSeat(organisation, request);
    if (!isGroup(seat.conversation)) throw new Refusal(404, "group_not_found", "Группа не найдена.");
    return detailsRecord(seat);
  });

  messenger.route("GET /v1/conversations/:id/members", (request) => {
    const { query } = request;
    const { members } = callerSeat(organisation, request).conversation;
    const wanted = searchForm(query.get("q") ?? "");
    // No member here is run by a controller.
    const found = query.has("controller_key")
      ? []
      : [...members.values()].filter(({ user }) => searchForm(displayName(user)).includes(wanted));
    const start = Number(query.get("cursor")) || 0;
    const end = start + pageLimit(query, 50);
    return {
      members: found.slice(start, end).map(memberRecord),
      member_count: members.size,
      next_cursor: end < found.length ? String(end) : "",
    };
  });

  managerRoute("PATCH /v1/conversations/:id/group", ({ conversation }, { body }) => {
    if (body.has("title")) conversation.title = titleOf(body);
    if (body.has("calls_enabled")) conversation.callsEnabled = body.flag("calls_enabled");
  });

  managerRoute("PUT /v1/conversations/:id/photo", ({ conversation }, { body }) => {
    setPhoto(conversation, uploadedPhoto(body));
  });

  managerRoute("POST /v1/conversations/:id/members", ({ conversation }, { body }) => {
    for (const user of namedUsers(body)) addMember(conversation, user);
  });

  managerRoute("PATCH /v1/conversations/:id/members/:user", ({ conversation, member }, { param, body }) => {
    const target = seatIn(organisation, conversation.id, param("user")).member;
    const role = body.text("role");
    requireRight(member.role === "owner" && target !== member);
    if (role !== "admin" && role !== "member") throw new Refusal(400, "invalid_role", "Такой роли нет.");
    target.role = role;
  });

  managerRoute("DELETE /v1/conversations/:id/members/:user", ({ conversation, member }, { param }) => {
    const leaving = seatIn(organisation, conversation.id, param("user"));
    const { user, role } = leaving.member;
    requireRight(role === "member" || (role === "admin" && member.role === "owner"));
    conversation.members.delete(user.id);
    user.conversationIds.delete(conversation.id);
    tell(messenger, leaving, "conversation.visibility_updated", { conversation_id: conversation.id });
  });
}

function memberRecord({ user, role }: Member) {
  return { ...personRecord(user), role };
}

function titleOf(body: RequestBody): string {
  const title = body.text("title").trim();
  if (!title || title.length > MAX_TITLE_LENGTH) {
    throw new Refusal(400, "invalid_title", `Введите название не длиннее ${MAX_TITLE_LENGTH} символов.`);
  }
  return title;
}
