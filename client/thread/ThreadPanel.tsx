import { memo, useMemo, useRef, type ComponentType } from "react";
import { ChatGlyph } from "../look/icons/glyphs.ts";
import { EmptyState } from "../look/status/EmptyState.tsx";
import { ThreadBody, type ThreadBodyHandle } from "./body/ThreadBody.tsx";
import { ThreadHeader } from "./header/ThreadHeader.tsx";
import { ThreadSubjectContext, useThreadInput } from "./threadInputs.ts";
import "./ThreadPanel.css";

/** What the composer may ask of the history above it. */
export interface ComposerSlotProps {
  followAfterSend: () => void;
  onJumpToMessage: (messageId: string) => void;
}

/** The view of one open conversation. Its inputs come through the contexts of `threadInputs.ts`. */
export const ThreadPanel = memo(function ThreadPanel({
  composer: Composer,
}: {
  composer: ComponentType<ComposerSlotProps>;
}) {
  const { threadConversationId, threadRevision } = useThreadInput(ThreadSubjectContext);
  const conversationKey = `${threadConversationId}:${threadRevision}`;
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
    <section className="threadPanel" aria-label="Переписка">
      <ThreadHeader />
      <div className="threadStage canvas">
        {threadConversationId ? (
          <>
            <ThreadBody key={conversationKey} ref={body} />
            <footer className="threadFooter">{composer}</footer>
          </>
        ) : (
          <EmptyState
            className="threadEmpty"
            icon={ChatGlyph}
            title="Выберите чат"
            text="Откройте диалог слева или создайте новый через быстрые действия."
          />
        )}
      </div>
    </section>
  );
});
