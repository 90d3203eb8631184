import { useEffect } from "react";
import { openConversation } from "../../conversations/history/openConversation.ts";
import { useConversation } from "../../conversations/list/listViews.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { discussionDialog } from "./discussionDialog.ts";
import { DiscussionTitleDialog } from "./DiscussionTitleDialog.tsx";
import { MoveToDiscussionDialog } from "./MoveToDiscussionDialog.tsx";

/** Each is about the open chat, and goes with it. */
export function DiscussionDialogs() {
  const app = useApp();
  const question = useSlice(discussionDialog, (state) => state.question);
  const chat = useConversation(question?.conversationId ?? "");
  const isOutdated = useSlice(openConversation, (open) => open.activeConversationId) !== question?.conversationId;
  const close = () => app.slice(discussionDialog).set({ question: null });
  useEffect(() => {
    if (isOutdated) app.slice(discussionDialog).set({ question: null });
  }, [app, isOutdated]);
  if (!question || isOutdated) return null;

  const { discussions } = app.do;
  switch (question.kind) {
    case "create": {
      const target = { parentChannelId: question.conversationId, sourcePostId: question.messageId };
      const create = (title: string, requestId: string) => discussions.createDiscussion(target, { title, requestId });
      return <DiscussionTitleDialog onCreate={create} onClose={close} />;
    }
    case "rename": {
      const rename = (title: string) => discussions.renameOpenDiscussion(title, chat?.discussion?.title_revision);
      return <DiscussionTitleDialog rename initialTitle={chat?.title} onCreate={rename} onClose={close} />;
    }
    case "move":
      return (
        <MoveToDiscussionDialog
          conversationId={question.conversationId}
          messageIds={question.messageIds}
          onClose={close}
        />
      );
  }
}
