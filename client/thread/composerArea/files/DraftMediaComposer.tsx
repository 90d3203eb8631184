import { useEffectEvent, useLayoutEffect, useRef } from "react";
import { aiContextOf } from "../../../composer/ai/aiContext.ts";
import { MediaComposerDialog } from "../../../composer/media/MediaComposerDialog.tsx";
import { composerField, composerState, composerText } from "../../../conversations/drafts/composerState.ts";
import { buildReplyPreview } from "../../../conversations/messages/optimisticMessages.ts";
import { type ComposerSnapshot, EMPTY_SNAPSHOT } from "../../../core/messageText/composerSnapshot.ts";
import { isTouchedPhone } from "../../../frame/layout/layoutState.ts";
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
  const { setComposerFiles, setComposerText } = app.do.drafts;
  const replyTarget = useSlice(composerState, (state) => state.composerReplyTarget);
  const storageError = useSlice(composerState, (state) => state.draftStorageError);
  const { conversationId } = facts;
  const isTouched = isTouchedPhone();
  const focusCaption = useEffectEvent(() => app.resource(composerField).current?.focus("end"));
  // In the very moment in which the composer's field gives way to it, so that a text can go on.
  useLayoutEffect(() => {
    if (!isTouched) focusCaption();
  }, [isTouched]);
  const captionAtSending = useRef(EMPTY_SNAPSHOT);

  /** Photos take their time. What one has typed on or added meanwhile is the next message. */
  function send(prepared: File[]) {
    const [caption, nextText] = splitTyped(captionAtSending.current, composerText(app));
    const nextFiles = files.slice(prepared.length);
    setComposerText(caption.body, caption.mentions);
    setComposerFiles(prepared);
    onSend();
    if (nextText.body) setComposerText(nextText.body, nextText.mentions);
    if (nextFiles.length > 0) setComposerFiles(nextFiles);
  }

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
        onPreparing() {
          captionAtSending.current = composerText(app);
          if (!isTouched) app.resource(composerField).current?.focus("end");
        },
      }}
      aiContext={aiContextOf(app, conversationId)}
      onChange={setComposerFiles}
      onPersistFiles={(changed) => app.do.draftMedia.persistDraftMedia(changed, conversationId)}
      onSend={send}
      onClose={onClose}
    />
  );
}

/** The caption, and what was typed behind it. A caption that was itself changed is taken as it is now. */
function splitTyped(caption: ComposerSnapshot, typed: ComposerSnapshot): [ComposerSnapshot, ComposerSnapshot] {
  if (!typed.body.startsWith(caption.body)) return [typed, EMPTY_SNAPSHOT];
  const body = typed.body.slice(caption.body.length).trimStart();
  const shift = typed.body.length - body.length;
  const mentions = typed.mentions
    .filter(({ start }) => start >= shift)
    .map((one) => ({ ...one, start: one.start - shift, end: one.end - shift }));
  return [caption, { body, mentions }];
}
