import { Fragment } from "react";
import { useUserFacts } from "../../conversations/display/userFacts.ts";
import { useRailArrangement } from "../../conversations/folders/railArrangement.ts";
import { openConversation } from "../../conversations/history/openConversation.ts";
import { useConversation } from "../../conversations/list/listViews.ts";
import { currentPinScope, matchesSidebarFilter } from "../../conversations/list/sidebarFilterRules.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import type { Anchor } from "../../look/overlays/floating.ts";
import { Menu, MenuItem, MenuSeparator, SubmenuTrigger } from "../../look/overlays/Menu.tsx";
import type { ConversationSummary } from "../../records/conversation.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { organiserInMenu } from "../organiser/organiserInMenu.ts";
import { useAddedChatItems, type AddedChatItems } from "./addedItems.ts";
import { CHAT_COMMANDS, DISCUSSION_COMMANDS } from "./chatCommands.ts";
import type { ChatCommand, ChatFacts, ChatMenuGroups, ChatSubmenu } from "./ChatFacts.ts";
import "./ConversationActionsMenu.css";

interface ConversationActionsMenuProps extends Pick<ChatFacts, "place"> {
  chat: ConversationSummary;
  anchor: Anchor;
  onClose(): void;
}

export function ConversationActionsMenu({ chat: given, place, anchor, onClose }: ConversationActionsMenuProps) {
  const added = useAddedChatItems();
  const { folders, foldersOf } = useRailArrangement();
  // The header's menu is that of the row through which the chat was opened.
  const selectedListEntry = useConversation(useSlice(openConversation, (open) => open.activeListEntryId));
  const chat = place === "header" && selectedListEntry?.open_conversation_id === given.id ? selectedListEntry : given;
  const spaceFolders = foldersOf(chat.space_id ?? "");
  const scope = useSlice(navigation, (state) => state.sidebarScope);
  // An open chat may be missing from the folder beside it, where nobody would see its pin.
  const isListed = matchesSidebarFilter(chat, { filter: "all", scope }, useUserFacts());
  const pinScope = currentPinScope(isListed ? scope : null);
  const organiserPage = useSlice(organiserInMenu, (state) => state.page);
  const facts = {
    chat,
    conversationId: chat.open_conversation_id || chat.id,
    place,
    pinScope,
    folders,
    spaceFolders,
    organiserPage,
  };
  if (!added) return null;
  // What is lost for good stays at the end.
  const groups: MenuGroups = chat.discussion
    ? DISCUSSION_COMMANDS
    : [...CHAT_COMMANDS.slice(0, -1), added, ...CHAT_COMMANDS.slice(-1)];
  return (
    <Menu
      anchor={anchor}
      align={place === "header" ? "end" : "start"}
      label={place === "header" ? "Действия чата" : "Действия чата в списке"}
      onClose={onClose}
    >
      <Groups groups={groups} facts={facts} />
    </Menu>
  );
}

type MenuGroups = readonly (ChatMenuGroups[number] | readonly AddedChatItems[])[];

function Groups({ groups, facts }: { groups: MenuGroups; facts: ChatFacts }) {
  return groups
    .filter((items) => items.some((item) => item.isOffered(facts)))
    .map((items, groupNumber) => (
      <Fragment key={groupNumber}>
        {groupNumber > 0 && <MenuSeparator />}
        {items.map((item, number) => item.isOffered(facts) && <Item key={number} item={item} facts={facts} />)}
      </Fragment>
    ));
}

function Item({ item, facts }: { item: ChatCommand | ChatSubmenu | AddedChatItems; facts: ChatFacts }) {
  const app = useApp();
  if ("Items" in item) return <item.Items {...facts} />;
  if ("groups" in item) {
    const groups = item.groups(facts);
    return (
      <SubmenuTrigger icon={item.icon} label={item.title} danger={item.danger}>
        {groups[0]?.length === 0 && (
          <>
            <MenuItem disabled onSelect={() => {}}>
              {item.emptyText}
            </MenuItem>
            <MenuSeparator />
          </>
        )}
        <Groups groups={groups} facts={facts} />
      </SubmenuTrigger>
    );
  }

  return (
    <MenuItem
      icon={item.icon}
      danger={item.danger}
      title={item.hint}
      aria-label={item.name}
      onSelect={() => item.run(app, facts)}
    >
      {item.label(facts)}
      {item.note && <small className="chatMenuNote"> {item.note}</small>}
    </MenuItem>
  );
}
