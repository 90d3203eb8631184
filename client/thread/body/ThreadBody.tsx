import {
  memo,
  useDeferredValue,
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useState,
  type Ref,
} from "react";
import { useStore } from "zustand";
import { conferences } from "../../calls/state/conferenceState.ts";
import { commentsEnabled as allowsComments } from "../../chats/comments/commentRules.ts";
import { openConversation } from "../../conversations/history/openConversation.ts";
import { threadModes } from "../../conversations/messages/threadModeState.ts";
import { lendViewport } from "../../conversations/history/threadViewport.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { contactBook } from "../../session/contacts/contactBook.ts";
import { messageMarkdownCache } from "../../content/markdown/messageMarkdown.ts";
import { lazyMenu } from "../../frame/layout/lazyMenu.tsx";
import { boundedHistoryViews } from "../boundedHistory/boundedHistoryViews.ts";
import { DiscussionPostCard, PostViewTracker } from "../discussion/discussionParts.tsx";
import type { Conference } from "../../records/conference.ts";
import type { MessageMenuState } from "../menu/messageMenuState.ts";
import { useUnread } from "../reading/useUnread.ts";
import { useUnreadDivider } from "../reading/useUnreadDivider.ts";
import {
  ThreadActionsContext,
  ThreadHistoryContext,
  ThreadReadStateContext,
  ThreadSubjectContext,
  useThreadInput,
} from "../threadInputs.ts";
import { Timeline } from "../timeline/Timeline.ts";
import { useTailWindow } from "../timeline/useTailWindow.ts";
import { DatePill } from "./DatePill.tsx";
import { EmptyHistory, HistorySkeleton, OlderHistoryNotice, RetryNotice } from "./HistoryNotices.tsx";
import { MessageBlocks } from "./MessageBlocks.tsx";
import { NavigationBadges } from "./NavigationBadges.tsx";
import { rowEvents } from "./rowEvents.ts";
import { startAtRow } from "./rowFocus.ts";
import { ThreadView } from "./ThreadView.ts";
import "./ThreadBody.css";

export interface ThreadBodyHandle {
  jumpToBottom(): void;
  /** Highlights a message, and has the history around it loaded first when it is not there. */
  jumpToMessageReference(messageId: string): void;
}

const MessageContextMenu = lazyMenu(async () => (await import("../menu/MessageContextMenu.tsx")).MessageContextMenu);

/** One view of one chat. It is mounted anew for the next, which is all the resetting there is. */
export const ThreadBody = memo(function ThreadBody({ ref }: { ref: Ref<ThreadBodyHandle> }) {
  const { activeConversation, threadRevision, currentUserId, assetToken, formatMessageSender } =
    useThreadInput(ThreadSubjectContext);
  const history = useThreadInput(ThreadHistoryContext);
  const readState = useThreadInput(ThreadReadStateContext);
  const actions = useThreadInput(ThreadActionsContext);
  const { messages } = history;

  const app = useApp();
  const markdown = app.resource(messageMarkdownCache);
  const [timeline] = useState(() => new Timeline(markdown));
  const [view] = useState(() => new ThreadView());
  const [menu, setMenu] = useState<MessageMenuState | null>(null);
  // Landing at the end changes neither, so that such a chat is drawn once.
  const detached = useStore(view.scroll.store, ({ mode }) => mode === "detached");
  const nearBottom = useStore(view.scroll.store, (scroll) => scroll.nearBottom);
  const unread = useUnread(history, readState, currentUserId);
  const dividerId = useUnreadDivider(unread, view.scroll);
  const tail = useTailWindow(history, !detached);

  const conversationType = activeConversation?.type ?? "dm";
  // A renewed token changes the address of every picture: thousands of rows take it in without holding up a keystroke.
  const rowToken = useDeferredValue(assetToken);
  const selecting = useSlice(threadModes, (modes) => modes.selectedMessages.length > 0);
  // A found message stays where it is while the search is open, also at the very end of the chat.
  const searching = useSlice(threadModes, (modes) => modes.threadSearchOpen);
  const holdsPlace = useSlice(openConversation, (open) => open.focusMessageAnchorId !== "") && searching;
  const commentsEnabled = allowsComments(activeConversation);
  const canManage = activeConversation?.capabilities?.can_manage;
  const mayHideAuthors = conversationType === "channel" || activeConversation?.service_state;
  const contacts = useSlice(contactBook, (book) => (mayHideAuthors ? undefined : book.contactsByUserId));
  const recordingMessageId = useSlice(conferences, ({ list }) => untranscribedMessageId(list, activeConversation?.id));
  const setting = useMemo(
    () => ({
      conversationType,
      currentUserId,
      assetToken: rowToken,
      selecting,
      commentsEnabled,
      canManage,
      contacts,
      recordingMessageId,
    }),
    [conversationType, currentUserId, rowToken, selecting, commentsEnabled, canManage, contacts, recordingMessageId],
  );
  const chapters = useMemo(
    () => timeline.chaptersOf(messages, tail.start, { currentUserId, dividerId, formatMessageSender }),
    [timeline, messages, tail.start, currentUserId, dividerId, formatMessageSender],
  );

  useImperativeHandle(ref, () => view, [view]);
  useLayoutEffect(
    () => lendViewport(app, threadRevision, (id) => view.position.getViewport(id), view.reports),
    [app, threadRevision, view],
  );
  useLayoutEffect(() => view.listen(), [view]);
  useLayoutEffect(() => {
    view.reports.update({ history, readState, actions, unread });
    view.position.update({
      history,
      actions,
      holdsPlace,
      hasUnrenderedMessages: tail.start > 0,
      growTailWindow: tail.grow,
      openTailWindow: tail.open,
    });
  });
  // Whoever comes back from a page, a call or another window finds the first of what has come meanwhile: the end would be
  // read at once, and with it all that nobody has seen.
  useLayoutEffect(() => {
    if (readState.foregroundActive) app.do.history.returnToUnread();
  }, [app, readState.foregroundActive]);
  // The press that brings the window forward is meant for what stands there.
  const holdsForPress = !readState.foregroundActive && readState.unreadCount > 0;

  const pending = !history.presentationReady;
  useEffect(() => {
    if (dividerId) startAtRow(view.body.current, dividerId);
  }, [view, dividerId, pending]);
  const mentionTargetId = unread.mentionIds[0] || readState.oldestUnreadMentionMessageId;
  const showsRefreshError = history.refreshError && (messages.length > 0 || history.initialHistoryState === "ready");
  return (
    <div className="threadHistory" onPointerDown={holdsForPress ? () => view.stay() : undefined}>
      <div
        ref={view.body}
        className="threadBody scrolls"
        tabIndex={0}
        role="region"
        aria-label="История сообщений"
        aria-busy={pending}
        // With its code at hand the menu opens at once, and without a network too.
        onPointerEnter={MessageContextMenu.preload}
        {...rowEvents(view, actions, setMenu)}
      >
        {activeConversation?.discussion && tail.start === 0 && !history.canLoadOlderMessages && (
          <DiscussionPostCard discussionId={activeConversation.id} setting={setting} resizes={view.resizes} />
        )}
        {messages.length === 0 && <EmptyHistory history={history} onRetry={actions.onRetryRefresh} />}
        <div className="threadColumn">
          <MessageBlocks ref={view.chapters} chapters={chapters} setting={setting} resizes={view.resizes} />
        </div>
      </div>
      <div ref={view.gate} className="srOnly" tabIndex={-1} onFocus={() => view.enterFromBelow()} />
      {pending && <HistorySkeleton showsBubbles={history.showLoadingSkeleton} />}
      <DatePill ref={view.datePill} scroll={view.scroll} />
      {showsRefreshError ? (
        <RetryNotice className="threadPill" text={history.refreshError} onRetry={actions.onRetryRefresh} />
      ) : (
        <OlderHistoryNotice history={history} onRetry={() => view.position.retryPage()} />
      )}
      {!pending && (
        <NavigationBadges
          awayFromEnd={!nearBottom}
          unreadCount={unread.shownCount}
          mentionCount={mentionTargetId ? readState.unreadMentionsCount : 0}
          onJumpToBottom={() => {
            // Whoever is elsewhere comes to the first unread message, and goes to the end from there.
            if (view.reports.isAtReadingPlace()) view.jumpToBottom();
            else view.jumpToMessageReference(unread.nextId);
          }}
          onJumpToMention={() => view.jumpToMessageReference(mentionTargetId)}
          onPassFocus={() => view.body.current?.focus({ preventScroll: true })}
        />
      )}
      {activeConversation?.type === "channel" && (
        <PostViewTracker
          conversationId={activeConversation.id}
          view={view}
          enabled={!pending && readState.foregroundActive}
        />
      )}
      {boundedHistoryViews && (
        <boundedHistoryViews.Selection owner={`${currentUserId}:${activeConversation?.id}`} body={view.body} />
      )}
      {menu && <MessageContextMenu key={menu.messageId} menu={menu} onClose={() => setMenu(null)} />}
    </div>
  );
});

function untranscribedMessageId(list: readonly Conference[], chatId: string | undefined): string | undefined {
  const { recording } = list.find((one) => one.chat_conversation_id === chatId && one.recording) ?? {};
  return recording?.transcript_message_id ? undefined : recording?.chat_message_id;
}
