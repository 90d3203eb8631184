import { randomUUID } from "node:crypto";
import { areBlocked } from "../accounts/blocks.ts";
import { Refusal } from "../http/replies.ts";
import type { SignedRequest } from "../http/router.ts";
import type { ChannelSettings, Conversation, Member, Organisation, Role, User } from "../organisation.ts";
import { isAgentActive } from "../resources/agents/storedAgent.ts";

/** A conversation as one of its members has it. */
export interface Seat {
  conversation: Conversation;
  member: Member;
}

type ConversationDetails = Pick<Conversation, "type"> &
  Partial<Pick<Conversation, "id" | "title" | "spaceId" | "createdAt">>;

/** The first of the users owns a group or a channel. */
export function addConversation(organisation: Organisation, details: ConversationDetails, users: User[]): Conversation {
  const createdAt = details.createdAt ?? Date.now();
  const conversation: Conversation = {
    id: details.id ?? randomUUID(),
    type: details.type,
    title: details.title ?? "",
    spaceId: details.spaceId,
    photoVersion: 0,
    callsEnabled: details.type !== "saved" && details.type !== "channel",
    createdAt,
    lastPostedAt: createdAt,
    members: new Map(),
    messages: [],
    pinnedMessages: [],
    sends: new Map(),
  };
  organisation.conversations.set(conversation.id, conversation);
  const [first, second = first] = users;
  for (const user of users) addMember(conversation, user, user === first && isGroup(conversation) ? "owner" : "member");
  if (first && second && (conversation.type === "dm" || conversation.type === "saved")) {
    first.directChatIds.set(second.id, conversation.id);
    second.directChatIds.set(first.id, conversation.id);
  }
  return conversation;
}

/** What was written before someone joined is there to read, but is not unread. */
export function addMember(conversation: Conversation, user: User, role: Role = "member"): void {
  if (conversation.members.has(user.id)) return;
  for (const discussion of conversation.discussions ?? []) addMember(discussion, user);
  user.conversationIds.add(conversation.id);
  conversation.members.set(user.id, {
    user,
    role,
    joinedAt: conversation.lastPostedAt,
    listed: true,
    // A thread of a muted group is as quiet as the group.
    muted: conversation.discussion?.parent.members.get(user.id)?.muted ?? false,
    pins: [],
    readAt: conversation.lastPostedAt,
    clearedAt: 0,
    hiddenIds: new Set(),
    mentionedIn: new Set(),
    unseenReactions: [],
    lastReactionAt: 0,
  });
}

export function removeMember({ conversation, member }: Seat): void {
  for (const { id, members } of [conversation, ...(conversation.discussions ?? [])]) {
    members.delete(member.user.id);
    member.user.conversationIds.delete(id);
  }
}

export function findSeat(organisation: Organisation, conversationId: string, userId: string): Seat | undefined {
  const conversation = organisation.conversations.get(conversationId);
  const member = conversation?.members.get(userId);
  return conversation && member && !isClosedDiscussion(conversation) ? { conversation, member } : undefined;
}

function isClosedDiscussion({ discussion }: Conversation): boolean {
  if (!discussion) return false;
  return Boolean(discussion.post.deleted) || !(discussion.isThread || allowsComments(discussion.parent));
}

/** To an outsider a conversation does not exist. */
export function seatIn(organisation: Organisation, conversationId: string, userId: string): Seat {
  const seat = findSeat(organisation, conversationId, userId);
  if (!seat) throw new Refusal(404, "conversation_not_found", "Чат не найден.");
  return seat;
}

/** The caller's seat in the conversation that the route names as `:id`. */
export function callerSeat(organisation: Organisation, request: SignedRequest): Seat {
  return seatIn(organisation, request.param("id"), request.user.id);
}

export function listedSeats(organisation: Organisation, user: User, ids: Iterable<string> = user.conversationIds) {
  return reachableSeats(organisation, user, ids).filter(
    ({ conversation }) => conversation.discussion?.isThread ?? true,
  );
}

/** The listed chats and the comments under their posts. */
export function reachableSeats(organisation: Organisation, user: User, ids: Iterable<string> = user.conversationIds) {
  return [...ids].flatMap((id) => findSeat(organisation, id, user.id) ?? []).filter(({ member }) => member.listed);
}

/** The other side of a direct chat, or of one with a telephone. */
export function peerOf({ conversation, member }: Seat): Member | undefined {
  const isOfTwo = conversation.type === "dm" || conversation.type === "telephony_dm";
  return isOfTwo ? conversation.members.values().find((other) => other !== member) : undefined;
}

/** A group or a channel: a conversation with an owner and roles. */
export function isGroup(conversation: Conversation): boolean {
  return conversation.type === "group" || conversation.type === "channel";
}

export function channelSettingsOf({ channel }: Conversation): ChannelSettings {
  return channel ?? { revision: 1, commentsEnabled: false, authorMode: "channel" };
}

export function allowsComments(conversation: Conversation): boolean {
  if (conversation.type === "channel") return channelSettingsOf(conversation).commentsEnabled;
  const { type, spaceId, discussion, service } = conversation;
  return type === "group" && Boolean(spaceId) && !discussion && !service;
}

/** A discussion has no managers of its own: those of its chat keep order in it. */
export function canModerate({ conversation, member }: Seat): boolean {
  const role = (conversation.discussion?.parent ?? conversation).members.get(member.user.id)?.role;
  return role === "owner" || role === "admin";
}

export function canRename(seat: Seat): boolean {
  const { discussion } = seat.conversation;
  return Boolean(discussion?.isThread) && (discussion?.starterId === seat.member.user.id || canModerate(seat));
}

/** An owner hands the group over first, a public group is left only with its space, and nobody leaves a client. */
export function canLeave({ conversation, member }: Seat): boolean {
  return member.role !== "owner" && !conversation.isPublic && !conversation.discussion && !conversation.service;
}

export function canManage({ member }: Seat): boolean {
  return member.role !== "member";
}

/**
 * The managers of a space bring people into every group of it, whatever they are in the group itself. Who works on the
 * chat of a client follows from its queue.
 */
export function canAddMembers({ spaces }: Organisation, seat: Seat): boolean {
  if (seat.conversation.service) return false;
  const spaceRole = spaces.get(seat.conversation.spaceId ?? "")?.roles.get(seat.member.user.id);
  return canManage(seat) || spaceRole === "owner" || spaceRole === "admin";
}

export function canSend(seat: Seat): boolean {
  const { user } = seat.member;
  const peer = peerOf(seat)?.user;
  if (user.suspended || (peer && areBlocked(user, peer))) return false;
  if (!isAgentActive(user) || (peer && !isAgentActive(peer))) return false;
  return seat.conversation.type !== "channel" || canManage(seat);
}

export function requireRight(granted: boolean): void {
  if (!granted) throw new Refusal(403, "forbidden", "Недостаточно прав для этого действия.");
}
