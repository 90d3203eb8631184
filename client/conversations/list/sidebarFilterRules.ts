import type { ConversationSummary, PinState } from "../../records/conversation.ts";
import type { SidebarFilter, SidebarScope } from "../../frame/navigation/navigationState.ts";
import { conversationTitle } from "../display/conversationTexts.ts";
import { foldText, matchesFolded, searchWords } from "../display/layoutTolerantQuery.ts";
import { hasServiceState, isServiceChatVisible, serviceFolderOf } from "../display/serviceChats.ts";
import type { UserFacts } from "../display/userFacts.ts";
import type { SpaceChatFolder } from "../spaceFolders/spaceFolders.ts";
import { compareTimes, type Compare } from "../ordering.ts";
import { compareConversations } from "./listOrder.ts";

export interface SidebarSelection {
  readonly filter: SidebarFilter;
  readonly scope: SidebarScope | null;
  readonly query: string;
}

export interface PinScope {
  readonly scope_type: PinState["scope_type"];
  readonly scope_id: string;
}

export function isShownInChatLists(entry: ConversationSummary, hideThreads: boolean): boolean {
  return !(hideThreads && entry.discussion?.is_thread);
}

/** The chats of each section of the list. */
export const SECTION_CHATS: Record<SidebarFilter, (entry: ConversationSummary, me: UserFacts) => boolean> = {
  all: (entry, me) =>
    !isHiddenFromAllChats(entry, me) && !entry.space_link_id && isServiceChatVisible(entry, me.userId),
  dm: ({ type }) => type === "dm" || type === "saved",
  group: ({ type, space_id }) => type === "group" && !space_id,
  channel: ({ type }) => type === "channel",
  threads: ({ discussion }) => Boolean(discussion?.is_thread),
  calls: () => false,
};

export function matchesSidebarFilter(
  entry: ConversationSummary,
  { filter, scope }: Omit<SidebarSelection, "query">,
  me: UserFacts,
): boolean {
  const showsThreads = filter === "threads" && !scope;
  if (!showsThreads && !isShownInChatLists(entry, me.hideThreadsFromChatLists)) return false;
  if (scope) {
    if (hasServiceState(entry)) return scope.kind === "spaceFolder" && serviceFolderOf(entry, me) === scope.id;
    if (scope.kind === "folder") return Boolean(me.folderIdsByChat.get(entry.id)?.includes(scope.id));
    if (scope.kind === "space") return entry.space_id === scope.id && !entry.hidden_from_space;
    return spaceFoldersOf(entry, me).some(({ id }) => id === scope.id);
  }
  if (filter !== "all" && (hasServiceState(entry) || (entry.space_link_id && entry.hidden_from_space))) return false;
  return SECTION_CHATS[filter](entry, me);
}

export function spaceFoldersOf(entry: ConversationSummary, me: UserFacts): readonly SpaceChatFolder[] {
  const key = hasServiceState(entry) ? serviceFolderOf(entry, me) : entry.id;
  return me.spaceFoldersByChat.get(key ?? "") ?? [];
}

function isHiddenFromAllChats(entry: ConversationSummary, me: UserFacts): boolean {
  return spaceFoldersOf(entry, me).some((folder) => folder.hiddenFromAllChats && folder.spaceId === entry.space_id);
}

interface SearchedTexts {
  me: UserFacts;
  /** The words of the title alone, by which a match is near or far. */
  name: readonly string[];
  text: string;
}

/** Worded once for each entry, not once for each keystroke. */
const searchedTexts = new WeakMap<ConversationSummary, SearchedTexts>();

export function searchedTextsOf(entry: ConversationSummary, me: UserFacts): SearchedTexts {
  const held = searchedTexts.get(entry);
  if (held?.me === me) return held;
  const title = conversationTitle(entry, me);
  // Of the subtitle, only what is not said of every other chat as well.
  const text = foldText([title, entry.space_title, entry.subtitle, entry.last_message_preview].join(" "));
  const worded = { me, name: searchWords(title), text };
  searchedTexts.set(entry, worded);
  return worded;
}

export function matchesSidebarQuery(entry: ConversationSummary, variants: readonly string[], me: UserFacts): boolean {
  return variants.length === 0 || matchesFolded(searchedTextsOf(entry, me).text, variants);
}

export function currentPinScope(scope: SidebarScope | null): PinScope {
  if (!scope) return { scope_type: "all", scope_id: "" };
  return { scope_type: scope.kind === "spaceFolder" ? "space_folder" : scope.kind, scope_id: scope.id };
}

export function pinInScope(entry: ConversationSummary, { scope_type, scope_id }: PinScope): PinState | undefined {
  return entry.pin_state?.find((pin) => pin.scope_type === scope_type && (pin.scope_id ?? "") === scope_id);
}

/** Pinned chats first, the one pinned last on top; then the order of the list. */
export function pinnedFirst(pinScope: PinScope): Compare<ConversationSummary> {
  return (a, b) => {
    const pinA = pinInScope(a, pinScope);
    const pinB = pinInScope(b, pinScope);
    if (!pinA !== !pinB) return pinA ? -1 : 1;
    return compareTimes(pinB?.pinned_at ?? "", pinA?.pinned_at ?? "") || compareConversations(a, b);
  };
}
