import type { ConversationSummary } from "../../../client/records/conversation.ts";
import { photoAddress } from "../accounts/photos.ts";
import { displayName, phoneHint, userById } from "../accounts/users.ts";
import type { Organisation, User } from "../organisation.ts";
import { timeText } from "../timeText.ts";
import { isVisibleTo, lastMessage } from "./history.ts";
import { canManage, canSend, isGroup, peerOf, type Seat } from "./membership.ts";
import { messagePreview, previewText } from "./messageRecord.ts";
import { activityState, unreadMentions, unreadState } from "./unread.ts";

type Fields = Partial<ConversationSummary>;

/** A conversation as one member's chat list shows it. */
export function conversationRecord(organisation: Organisation, seat: Seat): ConversationSummary {
  const { conversation, member } = seat;
  const peer = peerOf(seat)?.user;
  const mentions = unreadMentions(seat);
  return {
    id: conversation.id,
    type: conversation.type,
    title: conversationTitle(seat),
    status: "active",
    role: member.role,
    member_count: conversation.members.size,
    calls_enabled: conversation.callsEnabled && !peer?.isVirtual,
    muted: member.muted,
    pin_state: member.pins,
    pinned_messages: conversation.pinnedMessages
      .filter((message) => isVisibleTo(member, message))
      .map((message) => messagePreview(organisation, message)),
    capabilities: { can_send: canSend(seat), can_pin: canSend(seat), can_manage: canManage(seat) },
    has_unread_mentions: mentions.length > 0,
    unread_mentions_count: mentions.length,
    oldest_unread_mention_message_id: mentions[0]?.id ?? "",
    ...unreadState(seat),
    ...activityState(seat),
    ...lastMessageFields(organisation, seat),
    ...(peer && peerFields(peer)),
    ...(isGroup(conversation) && groupFields(seat)),
    ...spaceFields(organisation, seat),
  };
}

export function conversationTitle(seat: Seat): string {
  const peer = peerOf(seat);
  if (peer) return displayName(peer.user);
  return seat.conversation.type === "saved" ? "Избранное" : seat.conversation.title;
}

function lastMessageFields(organisation: Organisation, seat: Seat): Fields {
  const last = lastMessage(seat);
  const sender = last && userById(organisation, last.senderId);
  const senderLabel = sender === seat.member.user ? "Вы" : sender && displayName(sender);
  return {
    last_message_id: last?.id ?? null,
    last_message_at: timeText(last?.createdAt) ?? null,
    last_message_preview: last ? previewText(last) : "",
    last_message_sender_label: senderLabel ?? "",
    last_message_sender_avatar_url: sender ? photoAddress("users", sender) : "",
  };
}

function peerFields(peer: User): Fields {
  return {
    peer_user_id: peer.id,
    peer_display_name: displayName(peer),
    peer_phone_hint: phoneHint(peer),
    peer_is_virtual: peer.isVirtual,
    peer_virtual_available: peer.isVirtual ? true : undefined,
    avatar_url: photoAddress("users", peer),
    avatar_version: peer.photo ? peer.photoVersion : 0,
  };
}

function groupFields(seat: Seat): Fields {
  const { conversation, member } = seat;
  const owns = member.role === "owner";
  return {
    owner_user_id: conversation.members.values().find(({ role }) => role === "owner")?.user.id,
    avatar_url: photoAddress("conversations", conversation),
    avatar_version: conversation.photoVersion,
    group_capabilities: {
      can_manage_settings: canManage(seat),
      can_manage_members: canManage(seat),
      can_manage_admins: owns,
    },
    channel:
      conversation.type === "channel" ? { revision: 1, comments_enabled: false, author_mode: "channel" } : undefined,
  };
}

function spaceFields(organisation: Organisation, { conversation }: Seat): Fields | undefined {
  const space = organisation.spaces.get(conversation.spaceId ?? "");
  return (
    space && {
      space_id: space.id,
      space_title: space.title,
      space_avatar_url: photoAddress("spaces", space),
      space_avatar_version: space.photoVersion,
      space_group_visibility: "private",
    }
  );
}
