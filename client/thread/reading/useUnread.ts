import { useMemo, useState } from "react";
import { shallow } from "zustand/shallow";
import { isUnsentMessage } from "../../records/message.ts";
import { landingKey } from "../scroll/landing.ts";
import type { ThreadHistory, ThreadReadState } from "../threadInputs.ts";
import { findUnreadAnchor, remainingUnreadIds, unreadMentionIds } from "./unreadMessages.ts";

export interface Unread {
  /** The message under the unread divider, or "". */
  readonly dividerId: string;
  /** All below it has been read. */
  readonly dividerSpent: boolean;
  /** Falls as the user reads, without waiting for the server. */
  readonly shownCount: number;
  readonly remainingIds: readonly string[];
  /** The first of them, also when it isn't loaded, or "". */
  readonly nextId: string;
  readonly mentionIds: readonly string[];
  onReadReported(messageId: string): void;
}

/** The unread part of one view. Its start is fixed when the view lands, so that it does not run from the reader. */
export function useUnread(history: ThreadHistory, readState: ThreadReadState, currentUserId: string): Unread {
  const { messages } = history;
  const { unreadCount, oldestUnreadMessageId } = readState;
  const facts = useMemo(
    () => ({ messages, currentUserId, unreadCount, oldestUnreadMessageId }),
    [messages, currentUserId, unreadCount, oldestUnreadMessageId],
  );
  const [lastReportedReadId, onReadReported] = useState("");
  const [held, hold] = useState({ localUnreadAnchorId: "", dividerId: "", landing: "", landed: false });

  const landing = history.initialScrollTarget?.restoreViewport ? "" : landingKey(history);
  const landsOnUnread = landing && landing !== held.landing && !history.focusMessageId && !history.focusMessageAnchorId;
  const known = landsOnUnread ? history.initialScrollTarget?.messageId : held.localUnreadAnchorId;
  // What arrives while the user is elsewhere brings its divider along: at the return it would move everything.
  const watched = held.landed && readState.foregroundActive;
  const reachesEnd = history.presentationReady && !history.hasNewerHistory && !history.cachedHistoryUnconfirmed;
  const localUnreadAnchorId = unreadCount > 0 ? known || (watched ? "" : findUnreadAnchor(facts, reachesEnd)) : "";
  const newest = messages.at(-1);
  const hasWritten = newest?.sender_id === currentUserId && isUnsentMessage(newest);
  const dividerId = localUnreadAnchorId || (hasWritten ? "" : held.dividerId);
  const landed = held.landed || history.presentationReady;
  const next = { localUnreadAnchorId, dividerId, landing, landed };
  if (!shallow(next, held)) hold(next);

  const remainingIds = useMemo(
    () => remainingUnreadIds(facts, localUnreadAnchorId, lastReportedReadId),
    [facts, localUnreadAnchorId, lastReportedReadId],
  );
  const isMentioned = readState.unreadMentionsCount > 0;
  const mentionIds = useMemo(
    () => (isMentioned ? unreadMentionIds(messages, currentUserId) : []),
    [isMentioned, messages, currentUserId],
  );
  // A jump may have led to a part that begins after what was read.
  const isRestLoaded = !history.hasNewerHistory && messages.findLast(({ id }) => id === lastReportedReadId);
  const shownCount = isRestLoaded ? remainingIds.length : unreadCount;
  const dividerSpent = !localUnreadAnchorId || shownCount === 0;
  const nextId = shownCount > 0 ? (remainingIds[0] ?? oldestUnreadMessageId) : "";
  return { dividerId, dividerSpent, shownCount, remainingIds, nextId, mentionIds, onReadReported };
}
