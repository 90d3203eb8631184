import { useEffect, useLayoutEffect, useMemo, useRef, useState, type KeyboardEvent } from "react";
import { flushSync } from "react-dom";
import type { UserFacts } from "../../conversations/display/userFacts.ts";
import type { PinScope } from "../../conversations/list/sidebarFilterRules.ts";
import { useToday } from "../../core/dates/useToday.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import { ConversationRow, type RowActions } from "./ConversationRow.tsx";
import { findRow, HEADER_HEIGHT, layOutList, ROW_PITCH, type ListSection } from "./listLayoutRules.ts";
import { groupConversationsByResponsibility } from "./responsibilityRules.ts";
import { useRowWindow } from "./useRowWindow.ts";
import "./ConversationList.css";

export interface ConversationListProps {
  /** Already filtered and in order. */
  conversations: readonly ConversationSummary[];
  activeConversationId: string;
  /** Rows are redrawn when one of these three is another object. */
  me: UserFacts;
  pinScope: PinScope;
  actions: RowActions;
  /** For a client-service queue: sections by who answers. */
  groupServiceResponsibility?: boolean;
  /** Where the list comes back after every chat, as on a phone, it goes on at the open one. */
  resumesAtOpenChat?: boolean;
}

export function ConversationList({
  conversations,
  activeConversationId,
  groupServiceResponsibility = false,
  resumesAtOpenChat = false,
  ...shared
}: ConversationListProps) {
  const { userId } = shared.me;
  const layout = useMemo(
    () => layOutList(groupServiceResponsibility ? responsibilitySections(conversations, userId) : [{ conversations }]),
    [conversations, groupServiceResponsibility, userId],
  );
  const scroller = useRef<HTMLDivElement>(null);
  const today = useToday();
  const inView = useRowWindow(scroller, layout);

  // The focused row stays in the document wherever the list scrolls to, and so does the one that an arrow leaves.
  const [focused, setFocused] = useState(resumesAtOpenChat ? { id: activeConversationId, index: 0 } : null);
  const focusedIndex = focused ? findRow(layout, focused.id, focused.index) : undefined;
  const drawn =
    focusedIndex === undefined
      ? inView
      : [...new Set([...inView, focusedIndex - 1, focusedIndex, focusedIndex + 1])].sort((a, b) => a - b);
  const [rowKeys] = useState(() => new RowKeys());
  const keys = rowKeys.follow(
    drawn.flatMap((index) => layout.chatAt(index)?.id ?? []),
    focused?.id,
  );

  // Done by hand: a row that is drawn anew for this alone would double the work of an event.
  useLayoutEffect(() => {
    if (scroller.current) placeTabStop(scroller.current);
  });

  useEffect(() => {
    // Another selection, too, is a new list: then the focus is on what chose it.
    if (!resumesAtOpenChat || document.activeElement !== document.body) return;
    const open = scroller.current?.querySelector<HTMLElement>(".chatRow[aria-current]");
    open?.focus({ preventScroll: true });
    open?.scrollIntoView({ block: "center" });
  }, [resumesAtOpenChat]);

  function moveFocus(event: KeyboardEvent<HTMLElement>) {
    if (focusedIndex === undefined || event.altKey || event.ctrlKey || event.metaKey) return;
    const page = Math.floor(event.currentTarget.clientHeight / ROW_PITCH);
    const steps: Record<string, number> = {
      ArrowDown: 1,
      ArrowUp: -1,
      PageDown: page,
      PageUp: -page,
      End: Infinity,
      Home: -Infinity,
    };
    const step = steps[event.key];
    if (step === undefined) return;
    event.preventDefault();
    const index = Math.max(0, Math.min(focusedIndex + step, layout.count - 1));
    flushSync(() => setFocused({ id: layout.chatAt(index)?.id ?? "", index }));
    const row = scroller.current?.querySelector<HTMLElement>(`[aria-posinset="${index + 1}"] > .chatRow`);
    row?.focus({ preventScroll: true });
    row?.scrollIntoView({ block: "nearest" });
  }

  return (
    <div
      ref={scroller}
      className="chatList fixedHeight scrolls"
      tabIndex={-1}
      onKeyDown={moveFocus}
      onBlur={(event) => event.currentTarget.contains(event.relatedTarget) || setFocused(null)}
    >
      <ul aria-label="Список чатов" style={{ height: layout.height }}>
        {drawn.map((index) => {
          const chat = layout.chatAt(index);
          const header = layout.headerAbove(index);
          return (
            chat && (
              <li
                key={keys.get(chat.id)}
                // By `top`, all rows that make way for another would be painted anew.
                style={{ transform: `translateY(${layout.topOf(index)}px)` }}
                aria-posinset={index + 1}
                aria-setsize={layout.count}
                onFocus={() => setFocused({ id: chat.id, index })}
              >
                {header && (
                  <h2 className="chatListHeader" style={{ height: HEADER_HEIGHT }}>
                    {header}
                  </h2>
                )}
                <ConversationRow
                  conversation={chat}
                  active={chat.id === activeConversationId}
                  inSection={groupServiceResponsibility}
                  today={today}
                  {...shared}
                />
              </li>
            )
          );
        })}
      </ul>
    </div>
  );
}

/** Of all the chats one is in the way of the Tab key: the one with the focus, else the open one, else the first drawn. */
function placeTabStop(list: HTMLElement): void {
  const focused = document.activeElement;
  const rows = [...list.getElementsByClassName("chatRow")] as HTMLElement[];
  const stop = rows.find((row) => row === focused) ?? rows.find((row) => row.ariaCurrent !== null) ?? rows[0];
  for (const row of rows) if (row.tabIndex !== (row === stop ? 0 : -1)) row.tabIndex = row === stop ? 0 : -1;
}

function responsibilitySections(chats: readonly ConversationSummary[], userId: string): ListSection[] {
  return groupConversationsByResponsibility(chats, userId).map(({ label, conversations }) => ({
    header: `${label} · ${conversations.length}`,
    conversations,
  }));
}

/**
 * React brings a row to the front by moving every row that it has passed, and the browser lays each of those out
 * anew. So a row that overtakes others gets a new key: it alone is drawn again, and the rest stay where they are.
 */
class RowKeys {
  #keys = new Map<string, number>();
  #lastKey = 0;

  /** The keys of the rows that are drawn now, by chat id. The focused row keeps its element whatever it does. */
  follow(ids: readonly string[], focusedId: string | undefined): ReadonlyMap<string, number> {
    const formerPlaces = new Map([...this.#keys.keys()].map((id, place) => [id, place]));
    let highestBelow = Infinity;
    for (const id of ids.toReversed()) {
      const place = formerPlaces.get(id) ?? highestBelow;
      if (place <= highestBelow) highestBelow = place;
      else if (id !== focusedId) this.#keys.delete(id);
    }
    this.#keys = new Map(ids.map((id) => [id, this.#keys.get(id) ?? ++this.#lastKey]));
    return this.#keys;
  }
}
