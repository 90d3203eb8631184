import type { GroupMember } from "../../../../client/records/conversation.ts";
import type { GroupDetails } from "../../../../client/records/conversationDetails.ts";
import { personRecord, userById } from "../../accounts/users.ts";
import { tell } from "../../chats/announcements.ts";
import { conversationRecord } from "../../chats/conversationRecord.ts";
import {
  addMember,
  callerSeat,
  canManage,
  isGroup,
  removeMember,
  requireRight,
  type Seat,
} from "../../chats/membership.ts";
import { Refusal } from "../../http/replies.ts";
import type { RequestBody } from "../../http/requestBody.ts";
import type { SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import type { Conversation, Member, Organisation, User } from "../../organisation.ts";
import { canFindAgent } from "../agents/storedAgent.ts";
import { isOutsider } from "../spaces/spaceRules.ts";

const MAX_TITLE_LENGTH = 200;

export function detailsRecord(organisation: Organisation, seat: Seat): GroupDetails {
  const { conversation } = seat;
  return {
    conversation: conversationRecord(organisation, seat),
    members: [...conversation.members.values()].map((member) => memberRecord(organisation, conversation, member)),
    member_count: conversation.members.size,
  };
}

export function memberRecord({ spaces }: Organisation, { spaceId = "" }: Conversation, member: Member): GroupMember {
  const { first_name: _first, last_name: _last, phone_last4: _digits, ...person } = personRecord(member.user);
  const space = spaces.get(spaceId);
  const is_external = space && isOutsider(space, member.user);
  return { ...person, role: member.role, is_external, can_receive_ownership: canReceiveOwnership(member) };
}

export function canReceiveOwnership({ user, role }: Member): boolean {
  return role !== "owner" && !user.isVirtual && !user.suspended;
}

export function groupSeat(organisation: Organisation, request: SignedRequest): Seat {
  const seat = callerSeat(organisation, request);
  if (!isGroup(seat.conversation) || seat.conversation.discussion)
    throw new Refusal(404, "group_not_found", "Группа не найдена.");
  return seat;
}

export function requireManager(seat: Seat): void {
  if (canManage(seat)) return;
  throw new Refusal(403, "forbidden", "Это могут только администраторы. Попросите права у владельца.");
}

export function requireOwner({ member }: Seat): void {
  if (member.role !== "owner") throw new Refusal(403, "forbidden", "Это может только владелец. Обратитесь к нему.");
}

/** The chat leaves all devices of that member. */
export function dismissMember(messenger: Messenger, seat: Seat): void {
  removeMember(seat);
  tell(messenger, seat, "conversation.visibility_updated", { conversation_id: seat.conversation.id });
  for (const conversation of seat.conversation.discussions ?? [])
    tell(messenger, { ...seat, conversation }, "unavailable", {});
}

export function titleOf(body: RequestBody): string {
  const title = body.text("title").trim();
  if (!title || title.length > MAX_TITLE_LENGTH) {
    throw new Refusal(400, "invalid_title", `Введите название не длиннее ${MAX_TITLE_LENGTH} символов.`);
  }
  return title;
}

/** Only agents are added to a public group, or removed from it. */
export function requireHandPicked({ isPublic }: Conversation, users: User[]): void {
  if (!isPublic || users.every((user) => user.isVirtual)) return;
  throw new Refusal(403, "public_group", "Здесь состоят все участники пространства. Измените состав пространства.");
}

export function addMembers(
  messenger: Messenger,
  conversation: Conversation,
  { user: adder, body }: SignedRequest,
): void {
  const { organisation } = messenger;
  const users = body.texts("member_ids").map((id) => userById(organisation, id));
  requireHandPicked(conversation, users);
  requireRight(users.every((user) => canFindAgent(organisation, adder, user)));
  const newcomers = users.filter(({ id }) => !conversation.members.has(id));
  for (const user of users) addMember(conversation, user);
  for (const { id } of newcomers) {
    const member = conversation.members.get(id);
    // Else the group would stand among their old ones without a sign.
    if (member) member.markedUnread = {};
  }
  messenger.happenings.emit("joined", conversation, newcomers);
}
