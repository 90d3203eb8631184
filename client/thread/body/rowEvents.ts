import type { KeyboardEvent, MouseEvent } from "react";
import { followMarkdownTarget } from "../../content/markdown/followMarkdownTarget.ts";
import { documentOf } from "../../core/messageSelection/documentHtml.ts";
import type { MessageMenuState } from "../menu/messageMenuState.ts";
import type { ThreadActions } from "../threadInputs.ts";
import { focusRow, neighbourRow, outermostRow, placeTabStop, postAbove, rowAround } from "./rowFocus.ts";
import type { ThreadView } from "./ThreadView.ts";

const MIDDLE_BUTTON = 1;
const RIGHT_BUTTON = 2;

/** The handlers of the thread body, which serve all its rows. */
export function rowEvents(view: ThreadView, actions: ThreadActions, openMenu: (menu: MessageMenuState) => void) {
  function follow(event: MouseEvent) {
    followMarkdownTarget(event.nativeEvent, {
      onOpenMentionUser: (userId) => actions.onOpenMentionUser(userId, rowAround(event.target)?.dataset.messageId),
      onOpenMessageLink: actions.onOpenMessageLink,
      onOpenCitationSource: (messageId) => view.jumpToMessageReference(messageId),
    });
  }

  function openMessageMenu(row: HTMLElement, x: number, y: number, reaction?: string) {
    openMenu({ messageId: row.dataset.messageId ?? "", x, y, selectedText: selectedTextInMessage(row), reaction });
  }

  function openMenuAtBubble(row: HTMLElement) {
    const { left, bottom } = (row.querySelector(".bubble") ?? row).getBoundingClientRect();
    openMessageMenu(row, left, bottom);
  }

  return {
    /** A reaction or a look at the menu leaves the caret in the composer, so the sentence can go on. */
    onMouseDown(event: MouseEvent) {
      // From there, Shift would select the whole draft, and the next letter would replace it.
      const stretches = event.shiftKey && document.activeElement?.closest(".composerField");
      const isButton = (event.target as Element).closest("button");
      if (event.button === RIGHT_BUTTON || isButton || stretches) event.preventDefault();
    },

    onClick(event: MouseEvent) {
      const messageId = rowAround(event.target)?.dataset.messageId;
      if (!messageId) return;
      const { reaction, resend, sender } = (event.target as Element).closest("button")?.dataset ?? {};
      if (reaction) actions.onToggleReaction(messageId, reaction);
      else if (resend) actions.onResendFailedMessage(messageId);
      else if (sender) actions.onOpenMessageSender(sender, messageId);
      else follow(event);
    },

    onAuxClick(event: MouseEvent) {
      if (event.button === MIDDLE_BUTTON) follow(event);
    },

    /** The menu key has no pointer: it means the message with the focus, and on the body itself the last one on screen. */
    onContextMenu(event: MouseEvent<HTMLElement>) {
      const target = event.target as Element;
      const byKey = event.button !== RIGHT_BUTTON && target.matches(":focus-visible");
      const fromBody = byKey && target === event.currentTarget;
      const row = fromBody ? view.scroll.visibleRows().at(-1)?.element : rowAround(target);
      if (!row) return;
      event.preventDefault();
      if (fromBody) focusRow(event.currentTarget, row);
      const reaction = target.closest("button")?.dataset.reaction;
      if (byKey && !reaction) openMenuAtBubble(row);
      else openMessageMenu(row, event.clientX, event.clientY, reaction);
    },

    /**
     * Enter and Tab step from the body onto one row, past the buttons of all the others. There the arrows move and
     * Enter opens the menu. Escape leads back, also from the row's own buttons; on a selection mark it ends the selection.
     */
    onKeyDown(event: KeyboardEvent<HTMLElement>) {
      const { key, shiftKey, currentTarget: body } = event;
      const target = event.target as HTMLElement;
      const row = rowAround(target);
      const onRow = target === row;
      const isTab = key === "Tab" && !shiftKey;
      const isEntering = target === body ? key === "Enter" || isTab : isTab && target === postAbove(body);
      const entered = isEntering && placeTabStop(body, view.scroll.visibleRows());
      if (entered) focusRow(body, entered);
      else if (target.matches("blockquote") && (key === "Enter" || key === " ")) target.click();
      else if (onRow && (key === "ArrowUp" || key === "ArrowDown"))
        focusRow(body, neighbourRow(body, target, key === "ArrowUp" ? -1 : 1));
      else if (onRow && (key === "Home" || key === "End")) focusRow(body, outermostRow(body, key));
      else if (onRow && key === "Tab" && shiftKey && neighbourRow(body, target, -1))
        (postAbove(body) ?? body).focus({ preventScroll: true });
      else if (row && key === "Escape" && !target.matches(".selectionMark")) body.focus({ preventScroll: true });
      else if (onRow && key === "Enter") openMenuAtBubble(target);
      else return;
      event.preventDefault();
      event.stopPropagation();
    },
  };
}

function selectedTextInMessage(row: HTMLElement): string {
  const selection = getSelection();
  if (!selection || selection.isCollapsed) return "";
  const range = selection.getRangeAt(0);
  // Three clicks on its last line also reach the next message, but none of its words.
  const beyond = range.cloneRange();
  beyond.setStartAfter(row);
  const isInside = row.contains(range.startContainer) && !documentOf(beyond).text;
  return isInside ? documentOf(range).text.trim() : "";
}
