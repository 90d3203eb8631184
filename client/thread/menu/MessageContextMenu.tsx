import { Fragment, useState, type KeyboardEvent } from "react";
import { copyTextToClipboard } from "../../core/desktop/clipboard.ts";
import type { Glyph } from "../../look/icons/glyph.tsx";
import {
  AlertGlyph,
  CopyGlyph,
  LinkGlyph,
  PencilGlyph,
  QuoteGlyph,
  RefreshGlyph,
  ReplyGlyph,
  TrashGlyph,
} from "../../look/icons/glyphs.ts";
import { Menu, MenuItem, MenuSeparator } from "../../look/overlays/Menu.tsx";
import type { Message } from "../../records/message.ts";
import { ThreadActionsContext, ThreadHistoryContext, ThreadSubjectContext, useThreadInput } from "../threadInputs.ts";
import { DeleteMessagesDialog, type Deletion } from "./DeleteMessagesDialog.tsx";
import {
  canDeleteForEveryone,
  canReactToMessage,
  messageMenuItems,
  type MessageMenuAction,
} from "./messageMenuItems.ts";
import { quickReactions } from "./quickReactions.ts";
import "./MessageContextMenu.css";

export interface MessageMenuState {
  readonly messageId: string;
  readonly x: number;
  readonly y: number;
  /** What the user had selected inside this message when the menu opened. */
  readonly selectedText: string;
}

interface MenuProps {
  menu: MessageMenuState;
  onClose: () => void;
  onDelete: (deletion: Deletion) => void;
}

/** The menu of a message, and the dialogs that it leads to. */
export function MessageMenus({ menu, onClose }: { menu: MessageMenuState | null; onClose: () => void }) {
  const [deletion, setDeletion] = useState<Deletion | null>(null);
  return (
    <>
      {menu && <MessageContextMenu key={menu.messageId} menu={menu} onClose={onClose} onDelete={setDeletion} />}
      {deletion && <DeleteMessagesDialog deletion={deletion} onClose={() => setDeletion(null)} />}
    </>
  );
}

function MessageContextMenu({ menu, onClose, onDelete }: MenuProps) {
  const { messageId, selectedText } = menu;
  const actions = useThreadInput(ThreadActionsContext);
  const message = useThreadInput(ThreadHistoryContext).messages.findLast(({ id }) => id === messageId);
  const facts = { ...useThreadInput(ThreadSubjectContext), message, selectedText };
  const confirmDeletion = (forEveryone: boolean) =>
    onDelete({ messageIds: [messageId], offersForEveryone: canDeleteForEveryone(facts), forEveryone });

  const commands: Record<MessageMenuAction, [icon: Glyph, run: (text: string) => unknown]> = {
    resend: [RefreshGlyph, () => actions.onResendFailedMessage(messageId)],
    reply: [ReplyGlyph, () => actions.onReplySelect(messageId)],
    copy: [CopyGlyph, copyTextToClipboard],
    copyMessageLink: [LinkGlyph, () => message && actions.onCopyMessageLink(message)],
    copyLink: [LinkGlyph, copyTextToClipboard],
    quote: [QuoteGlyph, (text) => actions.onQuote(text, messageId)],
    edit: [PencilGlyph, () => message && actions.onBeginEditingMessage(message)],
    report: [AlertGlyph, () => message && actions.onReportMessage(message)],
    deleteForMe: [TrashGlyph, () => confirmDeletion(false)],
    deleteForAll: [TrashGlyph, () => confirmDeletion(true)],
  };

  return (
    <Menu
      className="messageMenu"
      anchor={menu}
      label="Действия с сообщением"
      initialFocus=".menuItem"
      onClose={onClose}
    >
      {message && canReactToMessage(facts) && (
        <ReactionStrip
          message={message}
          onPick={(emoji) => {
            onClose();
            actions.onToggleReaction(messageId, emoji);
          }}
        />
      )}
      {messageMenuItems(facts).map((group, index) => (
        <Fragment key={index}>
          {index > 0 && <MenuSeparator />}
          {group.map(({ action, label, danger, text = "" }) => (
            <MenuItem
              key={action}
              icon={commands[action][0]}
              danger={danger}
              onSelect={() => commands[action][1](text)}
            >
              {label}
            </MenuItem>
          ))}
        </Fragment>
      ))}
    </Menu>
  );
}

function ReactionStrip({ message, onPick }: { message: Message; onPick: (emoji: string) => void }) {
  return (
    <>
      <div className="quickReactions" role="group" aria-label="Реакции" onKeyDown={moveSideways}>
        {quickReactions.map((emoji) => {
          const mine =
            message.reactions?.some((reaction) => reaction.emoji === emoji && reaction.reacted_by_me) ?? false;
          return (
            <button
              key={emoji}
              type="button"
              role="menuitemcheckbox"
              tabIndex={-1}
              aria-checked={mine}
              aria-label={`${mine ? "Убрать реакцию" : "Поставить реакцию"} ${emoji}`}
              onClick={() => onPick(emoji)}
            >
              {emoji}
            </button>
          );
        })}
      </div>
      <MenuSeparator />
    </>
  );
}

function moveSideways({ key, target }: KeyboardEvent) {
  const { previousElementSibling, nextElementSibling } = target as Element;
  const next = key === "ArrowLeft" ? previousElementSibling : key === "ArrowRight" ? nextElementSibling : null;
  if (next instanceof HTMLElement) next.focus();
}
