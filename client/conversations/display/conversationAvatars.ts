import { absoluteApiUrl, mediaUrl, withAvatarVersion } from "../../core/media/mediaUrl.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import { isExternalServiceChat, isOwnSpaceServiceChat } from "./serviceChats.ts";
import type { UserFacts } from "./userFacts.ts";

/** A user, a member or a space. */
interface WithAvatar {
  avatar_url?: string;
  avatar_version?: number | string;
}

export interface SpaceMeta {
  readonly title: string;
  readonly avatarSrc: string | undefined;
}

export function userAvatarSrc({ avatar_url, avatar_version }: WithAvatar, me: UserFacts): string | undefined {
  const address = withAvatarVersion(avatar_url, avatar_version);
  return (address && (mediaUrl(address, me.accessToken) || absoluteApiUrl(address))) || undefined;
}

export function spaceAvatarSrc(chat: ConversationSummary, me: UserFacts): string | undefined {
  return userAvatarSrc({ avatar_url: chat.space_avatar_url, avatar_version: chat.space_avatar_version }, me);
}

export function conversationAvatarSrc(chat: ConversationSummary, me: UserFacts): string | undefined {
  if (!isExternalServiceChat(chat, me)) return userAvatarSrc({ avatar_url: chat.avatar_url }, me);
  return spaceAvatarSrc(chat, me) || (chat.avatar_url && absoluteApiUrl(chat.avatar_url)) || undefined;
}

/** A client's request is a group of operators, but shows the one who wrote it. */
export function avatarKindOf(chat: ConversationSummary, me: UserFacts): string {
  return isOwnSpaceServiceChat(chat, me) ? "dm" : chat.type;
}

export function conversationSpaceMeta(chat: ConversationSummary, me: UserFacts): SpaceMeta | null {
  const isShared = chat.type === "group" || chat.type === "channel";
  if (!isShared || !chat.space_title || isExternalServiceChat(chat, me)) return null;
  return { title: chat.space_title, avatarSrc: spaceAvatarSrc(chat, me) };
}
