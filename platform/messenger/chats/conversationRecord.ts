import type { ConversationSummary } from "../../../client/records/conversation.ts";
import { photoAddress } from "../accounts/photos.ts";
import { displayName, nameFor, phoneHint, userById } from "../accounts/users.ts";
import type { ChannelSettings, Organisation, User } from "../organisation.ts";
import { isAgentActive } from "../resources/agents/storedAgent.ts";
import { pictureAddress } from "../resources/attachments/storedAttachment.ts";
import { visibleSchedules } from "../resources/scheduled/visibleSchedules.ts";
import { isOutsider } from "../resources/spaces/spaceRules.ts";
import { serviceFields, serviceTitle } from "../resources/serviceRequests/serviceRecord.ts";
import { allowsPolls } from "../resources/polls/storedPoll.ts";
import { timeText } from "../timeText.ts";
import { commentMentionFields, discussionBlock } from "./discussionFields.ts";
import { isVisibleTo, lastMessage } from "./history.ts";
import {
  canAddMembers,
  allowsComments,
  canLeave,
  canManage,
  canRename,
  canSend,
  channelSettingsOf,
  isGroup,
  peerOf,
  type Seat,
} from "./membership.ts";
import { messagePreview, previewText } from "./messageRecord.ts";
import { activityState, unreadMentions, unreadState } from "./unread.ts";

type Fields = Partial<ConversationSummary>;

/** A conversation as one member's chat list shows it. */
export function conversationRecord(organisation: Organisation, seat: Seat): ConversationSummary {
  const { conversation, member } = seat;
  const peer = peerOf(seat)?.user;
  const mentions = unreadMentions(seat);
  const commentMentions = commentMentionFields(organisation, seat);
  return {
    id: conversation.id,
    type: conversation.type,
    title: conversationTitle(seat),
    status: "active",
    role: member.role,
    member_count: conversation.members.size,
    calls_enabled: conversation.callsEnabled && !peer?.isVirtual,
    polls_enabled: allowsPolls(conversation),
    muted: member.muted,
    memo_access_scope: conversation.memoForSpaceOnly ? "only_space_users" : "all_members",
    scheduled_message_meta: { visible_count: visibleSchedules(seat).length },
    pin_state: [...member.pins, ...(conversation.spacePins ?? [])],
    pinned_messages: conversation.pinnedMessages
      .filter((message) => isVisibleTo(member, message))
      .map((message) => ({ ...messagePreview(organisation, message), image_thumbnail_url: pictureAddress(message) })),
    capabilities: {
      can_send: canSend(seat),
      can_pin: canSend(seat),
      can_manage: canManage(seat),
      can_rename: canRename(seat),
    },
    discussion: discussionBlock(conversation),
    ...commentMentions,
    has_unread_mentions: mentions.length + commentMentions.unread_comment_mentions_count > 0,
    unread_mentions_count: mentions.length,
    oldest_unread_mention_message_id: mentions[0]?.id ?? "",
    ...unreadState(seat),
    ...activityState(seat),
    ...lastMessageFields(organisation, seat),
    ...(peer && peerFields(peer)),
    ...(conversation.phoneNumber && phoneFields(seat, conversation.phoneNumber)),
    ...(isGroup(conversation) && groupFields(organisation, seat)),
    ...spaceFields(organisation, seat),
    ...serviceFields(organisation, seat),
  };
}

export function conversationTitle(seat: Seat): string {
  const peer = peerOf(seat);
  if (peer) return nameFor(seat.member.user, peer.user);
  const { discussion } = seat.conversation;
  if (discussion && !discussion.isThread) return `Комментарии: ${discussion.parent.title}`;
  return seat.conversation.type === "saved" ? "Избранное" : (serviceTitle(seat) ?? seat.conversation.title);
}

function lastMessageFields(organisation: Organisation, seat: Seat): Fields {
  const last = lastMessage(seat);
  const sender = last && userById(organisation, last.senderId);
  const senderLabel = sender === seat.member.user ? "Вы" : sender && nameFor(seat.member.user, sender);
  return {
    last_message_id: last?.id ?? null,
    last_message_at: timeText(last?.createdAt) ?? null,
    last_message_preview: last ? previewText(last) : "",
    last_message_sender_label: senderLabel ?? "",
    last_message_sender_avatar_url: sender ? photoAddress("users", sender) : "",
  };
}

export function peerFields(peer: User): Fields {
  return {
    peer_user_id: peer.id,
    peer_display_name: displayName(peer),
    peer_phone_hint: phoneHint(peer),
    peer_is_virtual: peer.isVirtual,
    external_identities: peer.externalIdentities,
    peer_virtual_available: peer.isVirtual ? isAgentActive(peer) : undefined,
    avatar_url: photoAddress("users", peer),
    avatar_version: peer.photo ? peer.photoVersion : 0,
  };
}

function phoneFields(seat: Seat, number: string): Fields {
  const subtitle = conversationTitle(seat) === number ? "Телефонный контакт" : number;
  return { subtitle, peer_phone_hint: number, external_provider: "sip" };
}

function groupFields(organisation: Organisation, seat: Seat): Fields {
  const { conversation, member } = seat;
  const owns = member.role === "owner";
  return {
    owner_user_id: conversation.members.values().find(({ role }) => role === "owner")?.user.id,
    avatar_url: photoAddress("conversations", conversation),
    avatar_version: conversation.photoVersion,
    group_capabilities: {
      can_manage_settings: canManage(seat),
      can_manage_members: canAddMembers(organisation, seat),
      can_manage_admins: owns,
      can_transfer_ownership: owns,
      can_delete_for_all: owns,
      can_leave: canLeave(seat),
    },
    comments:
      conversation.type === "group" ? { revision: 1, comments_enabled: allowsComments(conversation) } : undefined,
    channel: conversation.type === "channel" ? channelBlock(channelSettingsOf(conversation)) : undefined,
  };
}

export function channelBlock({ revision, commentsEnabled, authorMode, convertedFromGroup }: ChannelSettings) {
  return {
    revision,
    comments_enabled: commentsEnabled,
    author_mode: authorMode,
    converted_from_group: convertedFromGroup,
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
      has_external_members: conversation.members.values().some(({ user }) => isOutsider(space, user)),
      hidden_from_space: Boolean(conversation.hiddenFromSpace),
      space_group_visibility: conversation.isPublic ? "public" : "private",
    }
  );
}
