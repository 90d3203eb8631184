import type { KeyboardEvent, MouseEvent } from "react";
import { followMarkdownTarget } from "../../content/markdown/followMarkdownTarget.ts";
import type { MessageMenuState } from "../menu/MessageContextMenu.tsx";
import type { ThreadActions } from "../threadInputs.ts";
import type { ThreadView } from "./ThreadView.ts";

const MIDDLE_BUTTON = 1;
const RIGHT_BUTTON = 2;

/** The handlers of the thread body, which serve all its rows. */
export function rowEvents(view: ThreadView, actions: ThreadActions, openMenu: (menu: MessageMenuState) => void) {
  function follow(event: MouseEvent) {
    followMarkdownTarget(event.nativeEvent, {
      onOpenMentionUser: actions.onOpenMentionUser,
      onOpenMessageLink: actions.onOpenMessageLink,
      onOpenCitationSource: (messageId) => view.position.jumpToMessageReference(messageId),
    });
  }

  function openMessageMenu(row: HTMLElement, x: number, y: number) {
    openMenu({ messageId: row.dataset.messageId ?? "", x, y, selectedText: selectedTextIn(row) });
  }

  return {
    /** A reaction or a look at the menu leaves the caret in the composer, so the sentence can go on. */
    onMouseDown(event: MouseEvent) {
      if (event.button === RIGHT_BUTTON || (event.target as Element).closest("button")) event.preventDefault();
    },

    onClick(event: MouseEvent) {
      const messageId = rowAround(event.target)?.dataset.messageId;
      if (!messageId) return;
      const { reaction, resend, sender } = (event.target as Element).closest("button")?.dataset ?? {};
      if (reaction) actions.onToggleReaction(messageId, reaction);
      else if (resend) actions.onResendFailedMessage(messageId);
      else if (sender) actions.onOpenMessageSender(sender);
      else follow(event);
    },

    onAuxClick(event: MouseEvent) {
      if (event.button === MIDDLE_BUTTON) follow(event);
    },

    onContextMenu(event: MouseEvent) {
      const row = rowAround(event.target);
      if (!row) return;
      event.preventDefault();
      openMessageMenu(row, event.clientX, event.clientY);
    },

    /** Enter steps from the body onto its last visible row; there the arrows move, Enter opens the menu, Escape leaves. */
    onKeyDown(event: KeyboardEvent<HTMLElement>) {
      const { key, currentTarget: body } = event;
      const target = event.target as HTMLElement;
      const onRow = target === rowAround(target);
      if (target === body && key === "Enter") focusRow(view.scroll.visibleRows().at(-1)?.element);
      else if (target.matches("blockquote") && (key === "Enter" || key === " ")) target.click();
      else if (onRow && (key === "ArrowUp" || key === "ArrowDown"))
        focusRow(neighbour(body, target, key === "ArrowUp" ? -1 : 1));
      else if (onRow && key === "Escape") body.focus({ preventScroll: true });
      else if (onRow && key === "Enter") {
        const { left, bottom } = (target.querySelector(".bubble") ?? target).getBoundingClientRect();
        openMessageMenu(target, left, bottom);
      } else return;
      event.preventDefault();
      event.stopPropagation();
    },
  };
}

function rowAround(target: EventTarget): HTMLElement | null {
  return (target as Element).closest("[data-message-id]");
}

function neighbour(body: HTMLElement, row: HTMLElement, step: number): HTMLElement | undefined {
  const rows = [...body.querySelectorAll<HTMLElement>("[data-message-id]")];
  return rows[rows.indexOf(row) + step];
}

function focusRow(row: HTMLElement | undefined): void {
  if (!row) return;
  row.tabIndex = -1;
  row.focus({ preventScroll: true });
  row.scrollIntoView({ block: "nearest" });
}

function selectedTextIn(row: HTMLElement): string {
  const selection = getSelection();
  const inside = selection && row.contains(selection.anchorNode) && row.contains(selection.focusNode);
  return inside ? selection.toString().trim() : "";
}
