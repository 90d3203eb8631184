import type { PinScope } from "../../conversations/list/sidebarFilterRules.ts";
import type { Command } from "../../frame/Command.ts";
import type { DetailsPanel } from "../../frame/navigation/navigationState.ts";
import type { Glyph } from "../../look/icons/glyph.tsx";
import type { ConversationSummary } from "../../records/conversation.ts";
import type { ChatFolder } from "../../conversations/folders/personalFolders.ts";
import type { SpaceChatFolder } from "../../conversations/spaceFolders/spaceFolders.ts";

/** What the items of a chat's menu decide by. */
export interface ChatFacts {
  /** The entry of the list, which may be a link to a chat. */
  readonly chat: ConversationSummary;
  /** The chat that the entry opens. */
  readonly conversationId: string;
  readonly place: "list" | "header";
  /** Of the list that the sidebar shows. */
  readonly pinScope: PinScope;
  /** In the order of the rail. */
  readonly folders: readonly ChatFolder[];
  /** Those of the chat's own space. */
  readonly spaceFolders: readonly SpaceChatFolder[];
  /** Of the open group, when its header has no button for it. */
  readonly organiserPage: DetailsPanel<"event-organizer"> | null;
}

export interface ChatCommand extends Command<ChatFacts> {
  /** A tooltip. */
  readonly hint?: string;
  /** Accessible name, when the label alone says too little. */
  readonly name?: string;
  /** A second line. */
  readonly note?: string;
}

/** An item that leads to further ones, in groups with a line between them. */
export interface ChatSubmenu extends Pick<ChatCommand, "danger" | "isOffered"> {
  readonly icon: Glyph;
  readonly title: string;
  /** Stands in the place of a first group that is empty. */
  readonly emptyText?: string;
  groups(facts: ChatFacts): ChatMenuGroups;
}

export type ChatMenuGroups = readonly (readonly (ChatCommand | ChatSubmenu)[])[];

export function isGroupLike({ type }: ConversationSummary): boolean {
  return type === "group" || type === "channel";
}

/** A link has no chat behind it until the user has first opened it. */
export function hasChat({ space_link_id, open_conversation_id }: ConversationSummary): boolean {
  return !space_link_id || Boolean(open_conversation_id);
}

export function hasConference(chat: ConversationSummary): boolean {
  return isGroupLike(chat) && Boolean(chat.space_id) && !chat.discussion;
}
