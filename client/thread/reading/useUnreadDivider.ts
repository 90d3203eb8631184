import { useEffect, useState } from "react";
import type { ThreadScrollController } from "../scroll/ThreadScrollController.ts";
import type { Unread } from "./useUnread.ts";

/** A few unread messages are read at once, and a divider that went with them would be only a flicker. */
const LINGER_MS = 1500;

/** The divider outlasts the unread messages until it can go without moving them: at the end, or out of sight. */
export function useUnreadDivider({ dividerId, dividerSpent }: Unread, scroll: ThreadScrollController) {
  const [exit, setExit] = useState({ id: "", isOver: false });
  const isLeaving = dividerSpent && dividerId !== "" && exit.id === dividerId;
  const isGone = exit.id === dividerId && exit.isOver;

  useEffect(() => {
    if (!dividerId || !dividerSpent || isGone) return;
    const timer = setInterval(() => {
      const isInSight = scroll.visibleRows().some(({ messageId, top }) => messageId === dividerId && top > 0);
      if (scroll.state.mode === "following" || !isInSight) setExit({ id: dividerId, isOver: isLeaving });
    }, LINGER_MS);
    return () => clearInterval(timer);
  }, [dividerId, dividerSpent, isLeaving, isGone, scroll]);

  return { id: isGone ? "" : dividerId, isLeaving };
}
