import { memo, useMemo, useRef, type ComponentType } from "react";
import { useIsRecording } from "../composer/voice/voiceNotes.ts";
import { threadModes } from "../conversations/messages/threadModeState.ts";
import { lineFailure } from "../frame/layout/FailureBoundary.tsx";
import { lazyView } from "../frame/layout/lazyView.tsx";
import { ChatGlyph } from "../look/icons/glyphs.ts";
import { EmptyState } from "../look/status/EmptyState.tsx";
import { useSlice } from "../runtime/context.ts";
import { ThreadBody, type ThreadBodyHandle } from "./body/ThreadBody.tsx";
import { boundedHistoryViews } from "./boundedHistory/boundedHistoryViews.ts";
import { CommentMentionsBar } from "./discussion/discussionParts.tsx";
import { ThreadHeader } from "./header/ThreadHeader.tsx";
import { PinnedBar } from "./pinned/PinnedBar.tsx";
import { ThreadSearchBar } from "./search/ThreadSearchBar.tsx";
import { ThreadSubjectContext, useThreadInput } from "./threadInputs.ts";
import { ThreadParts } from "./threadParts.tsx";
import { useWritingOn } from "./useWritingOn.ts";
import "./ThreadPanel.css";

/** What the composer may ask of the history above it. */
export interface ComposerSlotProps {
  followAfterSend: () => void;
  onJumpToMessage: (messageId: string) => void;
}

const SelectionBar = lazyView(
  async () => (await import("./selection/SelectionBar.tsx")).SelectionBar,
  <div className="selectionBar" />,
  lineFailure,
);

/** The view of one open conversation. Its inputs come through the contexts of `threadInputs.ts`. */
export const ThreadPanel = memo(function ThreadPanel({
  composer: Composer,
}: {
  composer: ComponentType<ComposerSlotProps>;
}) {
  const { activeConversation, threadConversationId, threadRevision } = useThreadInput(ThreadSubjectContext);
  const conversationKey = `${threadConversationId}:${threadRevision}`;
  // An open microphone is never out of sight.
  const isRecording = useIsRecording(threadConversationId);
  const selecting = useSlice(threadModes, (modes) => modes.selectedMessages.length > 0);
  const searching = useSlice(threadModes, (modes) => modes.threadSearchOpen);
  const body = useRef<ThreadBodyHandle>(null);
  // The same element each time, so that nothing that happens in the thread redraws the composer.
  const composer = useMemo(
    () => (
      <Composer
        followAfterSend={() => body.current?.jumpToBottom()}
        onJumpToMessage={(messageId) => body.current?.jumpToMessageReference(messageId)}
      />
    ),
    [Composer],
  );

  return (
    <section
      className="threadPanel"
      aria-label="Переписка"
      data-selecting={selecting || undefined}
      onClick={useWritingOn()}
    >
      <ThreadHeader />
      {activeConversation?.comment_mention_target && <CommentMentionsBar chat={activeConversation} />}
      <PinnedBar />
      {/* Its code does not wait for the first search: what is typed meanwhile would be sent to the chat. */}
      {searching && <ThreadSearchBar key={conversationKey} conversationId={threadConversationId} />}
      <ThreadParts place="aboveHistory" />
      {boundedHistoryViews && <boundedHistoryViews.Bars conversationId={threadConversationId} />}
      <div className="threadStage canvas">
        {threadConversationId ? (
          <>
            <ThreadBody key={conversationKey} ref={body} />
            <footer className="threadFooter">
              {selecting && <SelectionBar />}
              {/* Hidden, not removed: the editor keeps its caret and what can be undone. */}
              <div hidden={selecting && !isRecording}>{composer}</div>
            </footer>
          </>
        ) : (
          <EmptyState
            className="threadEmpty"
            icon={ChatGlyph}
            title="Выберите чат"
            text="Откройте чат слева или нажмите на карандаш над списком, чтобы начать новый."
          />
        )}
      </div>
    </section>
  );
});
