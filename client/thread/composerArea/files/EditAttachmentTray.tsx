import { useState } from "react";
import { aiContextOf } from "../../../composer/ai/aiContext.ts";
import { AttachmentTray } from "../../../composer/media/AttachmentTray.tsx";
import { editedMessageItems } from "../../../composer/media/editedAttachments.ts";
import { composerState } from "../../../conversations/drafts/composerState.ts";
import { createDraftMediaHandlers } from "../../../conversations/drafts/draftMediaHandlers.ts";
import { MEDIA_COMPOSER_ENABLED } from "../../../core/config/buildSettings.ts";
import { editHistoryOf } from "../../../core/media/editHistory.ts";
import { mediaUrl } from "../../../core/media/mediaUrl.ts";
import { describeFailure } from "../../../core/requests/networkErrors.ts";
import { lazyMenu } from "../../../frame/layout/lazyMenu.tsx";
import { statusLine } from "../../../frame/status/statusLine.ts";
import { FieldError } from "../../../look/controls/Field.tsx";
import type { Message } from "../../../records/message.ts";
import { useApp, useSlice } from "../../../runtime/context.ts";
import { ThreadSubjectContext, useThreadInput } from "../../threadInputs.ts";
import { useChatTitle } from "./useChatTitle.ts";

const ImageEditorDialog = lazyMenu(
  async () => (await import("../../../composer/media/ImageEditorDialog.tsx")).ImageEditorDialog,
  "Не удалось открыть редактор",
);

interface OpenedPicture {
  id: string;
  file: File;
}

/** Mounted anew for each edited message, so that a picture which arrives late opens nowhere. */
export function EditAttachmentTray({ message }: { message: Message | null }) {
  const app = useApp();
  const { drafts, draftMedia } = app.do;
  const conversationId = useSlice(composerState, (state) => state.composerDraftConversationId);
  const messageId = useSlice(composerState, (state) => state.composerEditingMessageId);
  const { assetToken } = useThreadInput(ThreadSubjectContext);
  const title = useChatTitle();
  const busy = useSlice(statusLine, (state) => state.busy);
  const files = useSlice(composerState, (state) => state.composerFiles);
  const kept = useSlice(composerState, (state) => state.composerExistingAttachments);
  const [load, setLoad] = useState<{ loadingId?: string; error?: string }>({});
  const [opened, setOpened] = useState<OpenedPicture | null>(null);
  const items = editedMessageItems({ sent: message?.attachments ?? [], kept, files }, (url) =>
    mediaUrl(url, assetToken),
  );

  async function openDraftImageEditor(id: string) {
    setLoad({ loadingId: id });
    try {
      const [file] = await Promise.all([draftMedia.loadDraftImage(id), ImageEditorDialog.preload()]);
      if (file) setOpened({ id, file });
      setLoad({});
    } catch (failure) {
      setLoad({ error: describeFailure(failure, "Не удалось открыть фото") });
    }
  }

  /** An AI result is kept as soon as it is applied. A running or discarded job changes nothing: its own record finds it. */
  async function persist({ id, file: held }: OpenedPicture, [file]: File[]) {
    if (!file || editHistoryOf(file).present.sourceId === editHistoryOf(held).present.sourceId) return;
    await draftMedia.replaceDraftImage(id, file);
    setOpened({ id, file });
    await draftMedia.persistDraftMedia(app.slice(composerState).get().composerFiles, conversationId);
  }

  function close() {
    setOpened(null);
    // A replaced picture has a new card, so the focus may have nothing to return to.
    requestAnimationFrame(() => document.activeElement === document.body && drafts.focusComposer());
  }

  return (
    <>
      {items.length > 0 && (
        <AttachmentTray
          label={`Вложения сообщения: ${items.length}`}
          items={items}
          loadingId={load.loadingId}
          disabled={busy || load.loadingId !== undefined}
          onEdit={MEDIA_COMPOSER_ENABLED ? openDraftImageEditor : undefined}
          // With no code to wait for, as in a draft.
          onRemove={createDraftMediaHandlers(app).removeComposerAttachment}
        />
      )}
      {load.error && <FieldError>{load.error}</FieldError>}
      {opened && (
        <ImageEditorDialog
          file={opened.file}
          title={title}
          aiContext={aiContextOf(app, conversationId, messageId)}
          onPersistFiles={(changed) => persist(opened, changed)}
          onApply={(file) => draftMedia.replaceDraftImage(opened.id, file)}
          onClose={close}
        />
      )}
    </>
  );
}
