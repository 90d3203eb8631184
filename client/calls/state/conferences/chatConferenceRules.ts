import { conversationTitle } from "../../../conversations/display/conversationTexts.ts";
import type { UserFacts } from "../../../conversations/display/userFacts.ts";
import type { spaceList } from "../../../conversations/list/conversationList.ts";
import type { Conference } from "../../../records/conference.ts";
import type { ConversationSummary } from "../../../records/conversation.ts";

/** The conference of a space's chat: the one that runs, or else its permanent one. */
export function conferenceOfChat(
  chat: ConversationSummary | undefined,
  list: readonly Conference[],
  me: UserFacts,
): Conference | undefined {
  if (!chat?.space_id || (chat.type !== "group" && chat.type !== "channel")) return undefined;
  const own = list.filter((one) => one.chat_conversation_id === chat.id || one.chat_conversation?.id === chat.id);
  const running = own.find(({ status }) => status === "ongoing");
  if (chat.type === "channel") return running ?? own.find(({ reusable }) => reusable);
  // A meeting that was begun apart from the chat, and carries its name.
  const title = (text = "") => text.trim().toLowerCase();
  const isNamesake = (one: Conference) =>
    one.status === "ongoing" &&
    one.space_id === chat.space_id &&
    title(one.title) === title(conversationTitle(chat, me));
  return running ?? own[0] ?? list.find(isNamesake);
}

/** In a channel a call disturbs everybody, so only those who lead it or its space begin one. */
export function mayStartInChannel(
  { group_capabilities, capabilities, role, space_id = "" }: ConversationSummary,
  { spaces, ownRoles }: ReturnType<typeof spaceList.initial>,
  userId: string,
): boolean {
  const leads = (rank: string | undefined) => rank === "owner" || rank === "admin";
  const mayManage = group_capabilities?.can_manage_settings || capabilities?.can_manage;
  const ownsSpace = spaces.some(({ id, owner_user_id }) => id === space_id && owner_user_id === userId);
  return mayManage === true || leads(role) || leads(ownRoles[space_id]) || ownsSpace;
}
