import { useEffect, useState } from "react";
import type { ThreadScrollController } from "../scroll/ThreadScrollController.ts";
import type { Unread } from "./useUnread.ts";

const LOOK_EVERY_MS = 1500;

/** The divider outlasts the unread messages until it is out of sight: else it would move what one is about to press. */
export function useUnreadDivider({ dividerId, dividerSpent }: Unread, scroll: ThreadScrollController): string {
  const [goneId, setGoneId] = useState("");
  const isGone = goneId === dividerId;

  useEffect(() => {
    if (!dividerId || !dividerSpent || isGone) return;
    const timer = setInterval(() => {
      const isInSight = scroll.visibleRows().some(({ messageId, top }) => messageId === dividerId && top > 0);
      if (!isInSight) setGoneId(dividerId);
    }, LOOK_EVERY_MS);
    return () => clearInterval(timer);
  }, [dividerId, dividerSpent, isGone, scroll]);

  return isGone ? "" : dividerId;
}
