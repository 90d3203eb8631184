import { useEffect } from "react";
import { openConversation } from "../../conversations/history/openConversation.ts";
import { useConversation } from "../../conversations/list/listViews.ts";
import type { DialogProps } from "../../frame/layout/lazyDialog.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import { DiscussionTitleDialog } from "./DiscussionTitleDialog.tsx";
import { MoveToDiscussionDialog } from "./MoveToDiscussionDialog.tsx";

type Props = DialogProps<"new-thread" | "rename-thread" | "move-to-discussion">;

/** Each is about the open chat, and goes with it. */
export function DiscussionDialogs({ dialog, onClose }: Props) {
  const { discussions } = useApp().do;
  const { conversationId } = dialog;
  const chat = useConversation(conversationId);
  const isOutdated = useSlice(openConversation, (open) => open.activeConversationId) !== conversationId;
  useEffect(() => {
    if (isOutdated) onClose();
  }, [isOutdated, onClose]);

  switch (dialog.type) {
    case "new-thread": {
      const target = { parentChannelId: conversationId, sourcePostId: dialog.messageId };
      const create = (title: string, requestId: string) => discussions.createDiscussion(target, { title, requestId });
      return <DiscussionTitleDialog onCreate={create} onClose={onClose} />;
    }
    case "rename-thread": {
      const rename = (title: string) => discussions.renameOpenDiscussion(title, chat?.discussion?.title_revision);
      return <DiscussionTitleDialog rename initialTitle={chat?.title} onCreate={rename} onClose={onClose} />;
    }
    case "move-to-discussion":
      return (
        <MoveToDiscussionDialog conversationId={conversationId} messageIds={dialog.messageIds} onClose={onClose} />
      );
  }
}
