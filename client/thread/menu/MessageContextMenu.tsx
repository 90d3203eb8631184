import { Fragment, useState } from "react";
import { Menu, MenuItem, MenuSeparator } from "../../look/overlays/Menu.tsx";
import { Popover } from "../../look/overlays/Popover.tsx";
import { useApp } from "../../runtime/context.ts";
import { ReactionUsersList } from "../readers/ReactionUsersList.tsx";
import { ThreadHistoryContext, ThreadSubjectContext, useThreadInput } from "../threadInputs.ts";
import { rowKeyOf } from "../timeline/timelineRowsRules.ts";
import { offeredCommands } from "./messageCommands.ts";
import { canReactToMessage } from "./messageFacts.ts";
import type { MessageMenuState } from "./messageMenuState.ts";
import { ReactionStrip } from "./ReactionStrip.tsx";

/** A reaction with no more people than this shows their faces itself. */
const MOST_FACES = 2;

/** The menu of a message; for a press on a crowded reaction, the list of those who put it. */
export function MessageContextMenu({ menu, onClose }: { menu: MessageMenuState; onClose: () => void }) {
  const app = useApp();
  const { selectedText } = menu;
  const { messages } = useThreadInput(ThreadHistoryContext);
  // It may get another id while the menu is open.
  const [opened] = useState(() => messages.find(({ id }) => id === menu.messageId));
  const message = opened && messages.findLast((each) => rowKeyOf(each) === rowKeyOf(opened));
  const messageId = message?.id ?? menu.messageId;
  const facts = { ...useThreadInput(ThreadSubjectContext), messageId, message, selectedText };
  const reaction = message?.reactions?.find(({ emoji }) => emoji === menu.reaction);
  const [listsPeople] = useState((reaction?.users?.length ?? 0) > MOST_FACES);

  if (listsPeople) {
    return (
      <Popover className="peoplePopover" anchor={menu} label="Кто поставил реакцию" onClose={onClose}>
        <ReactionUsersList reaction={reaction} assetToken={facts.assetToken} />
      </Popover>
    );
  }
  const reacts = message && canReactToMessage(facts);
  return (
    <Menu
      className="messageMenu"
      anchor={menu}
      label="Действия с сообщением"
      initialFocus=".menuItem"
      onClose={onClose}
    >
      {reacts && <ReactionStrip message={message} onReacted={onClose} />}
      {offeredCommands(facts).map((group, index) => (
        <Fragment key={index}>
          {(index > 0 || reacts) && <MenuSeparator />}
          {group.map(({ key, entry }) =>
            "Item" in entry ? (
              <entry.Item key={key} facts={facts} />
            ) : (
              <MenuItem
                key={key}
                icon={entry.icon}
                danger={entry.danger}
                disabled={entry.isDisabled?.(app, facts)}
                onSelect={() => entry.run(app, facts)}
              >
                {entry.label(facts)}
              </MenuItem>
            ),
          )}
        </Fragment>
      ))}
    </Menu>
  );
}
