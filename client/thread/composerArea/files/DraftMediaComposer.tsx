import { useEffectEvent, useLayoutEffect } from "react";
import { aiContextOf } from "../../../composer/ai/aiContext.ts";
import { MediaComposerDialog } from "../../../composer/media/MediaComposerDialog.tsx";
import { composerField, composerState } from "../../../conversations/drafts/composerState.ts";
import { buildReplyPreview } from "../../../conversations/messages/optimisticMessages.ts";
import { layout } from "../../../frame/layout/layoutState.ts";
import { Banner } from "../../../look/status/Banner.tsx";
import { useApp, useSlice } from "../../../runtime/context.ts";
import { replyPreviewText } from "../../message/replyPreview.ts";
import type { ComposerFacts } from "../composerFacts.ts";
import { ComposerInput } from "../ComposerInput.tsx";
import { ComposerProblem } from "../ComposerProblem.tsx";
import { DropZone } from "./DropZone.tsx";
import { openAttachmentPicker } from "./openAttachmentPicker.ts";
import { useChatTitle } from "./useChatTitle.ts";

interface DraftMediaComposerProps {
  facts: ComposerFacts;
  files: readonly File[];
  onSend(): void;
  onClose(): void;
}

/** The media composer over the open chat's draft. The draft's text is its caption. */
export function DraftMediaComposer({ facts, files, onSend, onClose }: DraftMediaComposerProps) {
  const app = useApp();
  const { setComposerFiles } = app.do.drafts;
  const replyTarget = useSlice(composerState, (state) => state.composerReplyTarget);
  const storageError = useSlice(composerState, (state) => state.draftStorageError);
  const { conversationId } = facts;
  const isPhone = useSlice(layout, (state) => state.layoutMode === "phone");
  const focusCaption = useEffectEvent(() => app.resource(composerField).current?.focus("end"));
  // In the very moment in which the composer's field gives way to it, so that a text can go on.
  useLayoutEffect(() => {
    if (!isPhone) focusCaption();
  }, [isPhone]);

  return (
    <MediaComposerDialog
      files={files}
      title={useChatTitle()}
      draft={{
        caption: (submit) => (
          <ComposerInput facts={facts} placeholder="Добавить подпись…" isCaption onSubmit={submit} />
        ),
        onTyping: () => app.resource(composerField).current?.focus(),
        reply: replyTarget ? `Ответ: ${replyPreviewText(buildReplyPreview(replyTarget))}` : undefined,
        intake: (
          <>
            {storageError && <Banner variant="warning">{storageError}</Banner>}
            <ComposerProblem />
            <DropZone zone="dialog" conversationId={conversationId} />
          </>
        ),
        onAdd: () => openAttachmentPicker(app, "image", conversationId),
        onDiscard: () => setComposerFiles([]),
      }}
      aiContext={aiContextOf(app, conversationId)}
      onChange={setComposerFiles}
      onPersistFiles={(changed) => app.do.draftMedia.persistDraftMedia(changed, conversationId)}
      onSend={(prepared) => {
        setComposerFiles(prepared);
        onSend();
      }}
      onClose={onClose}
    />
  );
}
