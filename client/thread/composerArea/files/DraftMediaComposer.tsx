import { aiContextOf } from "../../../composer/ai/aiContext.ts";
import { MediaComposerDialog } from "../../../composer/media/MediaComposerDialog.tsx";
import { composerState } from "../../../conversations/drafts/composerState.ts";
import { buildReplyPreview } from "../../../conversations/messages/optimisticMessages.ts";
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

  return (
    <MediaComposerDialog
      files={files}
      title={useChatTitle()}
      draft={{
        caption: (submit) => (
          <ComposerInput facts={facts} placeholder="Добавить подпись…" isCaption onSubmit={submit} />
        ),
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
