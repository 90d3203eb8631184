import { useMemo, useState } from "react";
import { landingKey } from "../scroll/ReadingPosition.ts";
import type { ThreadHistory, ThreadReadState } from "../threadInputs.ts";
import { findUnreadAnchor, remainingUnreadIds, unreadMentionIds } from "./unreadMessages.ts";

export interface Unread {
  /** The message under the unread divider, or "". */
  readonly dividerId: string;
  /** Falls as the user reads, without waiting for the server. */
  readonly shownCount: number;
  readonly remainingIds: readonly string[];
  readonly mentionIds: readonly string[];
  onReadReported(messageId: string): void;
}

/** The unread part of one view. Its start is fixed when the view lands, so that it does not run from the reader. */
export function useUnread(
  history: ThreadHistory,
  readState: ThreadReadState,
  currentUserId: string,
  settled: boolean,
): Unread {
  const { messages } = history;
  const { unreadCount, oldestUnreadMessageId } = readState;
  const facts = useMemo(
    () => ({ messages, currentUserId, unreadCount, oldestUnreadMessageId }),
    [messages, currentUserId, unreadCount, oldestUnreadMessageId],
  );
  const [lastReportedReadId, onReadReported] = useState("");
  const [held, hold] = useState({ anchorId: "", landing: "" });

  const landing = landingKey(history);
  const landsOnUnread = landing && landing !== held.landing && !history.focusMessageId && !history.focusMessageAnchorId;
  const known = landsOnUnread ? history.initialScrollTarget?.messageId : held.anchorId;
  const anchorId = unreadCount > 0 ? known || (settled ? "" : findUnreadAnchor(facts, history.presentationReady)) : "";
  if (anchorId !== held.anchorId || landing !== held.landing) hold({ anchorId, landing });

  const remainingIds = useMemo(
    () => remainingUnreadIds(facts, anchorId, lastReportedReadId),
    [facts, anchorId, lastReportedReadId],
  );
  const mentionIds = useMemo(() => unreadMentionIds(messages, currentUserId), [messages, currentUserId]);
  const shownCount = lastReportedReadId && !history.hasNewerHistory ? remainingIds.length : unreadCount;
  return { dividerId: shownCount > 0 ? anchorId : "", shownCount, remainingIds, mentionIds, onReadReported };
}
