import { type SpaceMeta, spaceAvatarSrc, userAvatarSrc } from "../../conversations/display/conversationAvatars.ts";
import { conversationTitle } from "../../conversations/display/conversationTexts.ts";
import { queryMatcher } from "../../conversations/display/layoutTolerantQuery.ts";
import { isOwnSpaceServiceChat } from "../../conversations/display/serviceChats.ts";
import type { UserFacts } from "../../conversations/display/userFacts.ts";
import { isForwardTarget } from "../../conversations/forwarding/forwardTargets.ts";
import type { ConversationSummary } from "../../records/conversation.ts";

export interface ForwardPickerEntry {
  readonly chat: ConversationSummary;
  readonly name: string;
  readonly space: SpaceMeta | null;
  readonly searchText: string;
}

/** The saved chat first and clients last, else in the order of the list. */
export function forwardPickerEntries(chats: readonly ConversationSummary[], openId: string, me: UserFacts) {
  return chats
    .filter((chat) => isForwardTarget(chat, openId))
    .map((chat): ForwardPickerEntry => {
      const name = conversationTitle(chat, me);
      const space = forwardTargetSpaceMeta(chat, me);
      const own = chat.type === "saved" ? "Избранное saved messages" : name;
      const words = [own, chat.title, chat.peer_display_name, chat.peer_phone_hint, space?.title];
      return { chat, name, space, searchText: words.filter(Boolean).join(" ") };
    })
    .sort((a, b) => placeOf(a.chat, me) - placeOf(b.chat, me));
}

function placeOf(chat: ConversationSummary, me: UserFacts): number {
  if (chat.type === "saved") return 0;
  return isOwnSpaceServiceChat(chat, me) ? 2 : 1;
}

/** An id counts only whole: any letter or digit would be found in most of them. */
export function matchingEntries(entries: readonly ForwardPickerEntry[], search: string): ForwardPickerEntry[] {
  const matches = queryMatcher(search);
  return entries.filter(({ chat, searchText }) => matches(searchText) || chat.id === search.trim().toLowerCase());
}

export function forwardTargetKindLabel(chat: ConversationSummary, me: UserFacts): string {
  if (chat.type === "saved") return "Сообщения и файлы для себя";
  if (isOwnSpaceServiceChat(chat, me)) return "Клиент";
  if (chat.type === "group") return "Группа";
  return chat.type === "channel" ? "Канал" : chat.peer_phone_hint || "Личный чат";
}

function forwardTargetSpaceMeta(chat: ConversationSummary, me: UserFacts): SpaceMeta | null {
  if (chat.type !== "group" || !chat.space_id) return null;
  const space = me.spaces.find(({ id }) => id === chat.space_id);
  return {
    title: chat.space_title?.trim() || space?.title || "Пространство",
    avatarSrc: spaceAvatarSrc(chat, me) ?? (space && userAvatarSrc(space, me)),
  };
}
