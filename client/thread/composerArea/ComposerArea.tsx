import { memo, useLayoutEffect } from "react";
import { closeVoiceNote, showRecordingBar, useIsRecording } from "../../composer/voice/voiceNotes.ts";
import { canSendInConversation } from "../../conversations/display/conversationTexts.ts";
import { composerMode, composerState } from "../../conversations/drafts/composerState.ts";
import { openConversation } from "../../conversations/history/openConversation.ts";
import { useOpenConversation } from "../../conversations/list/listViews.ts";
import { lineFailure } from "../../frame/layout/FailureBoundary.tsx";
import { lazyMenu } from "../../frame/layout/lazyMenu.tsx";
import { lazyExtra, lazyView } from "../../frame/layout/lazyView.tsx";
import { OpeningDialog } from "../../frame/layout/OpeningDialog.tsx";
import { classNames } from "../../look/classNames.ts";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { CheckGlyph, SendGlyph } from "../../look/icons/glyphs.ts";
import { useTypedAhead } from "../../look/keyboard/useTypedAhead.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { useHasBots } from "../bots/useHasBots.ts";
import { editedScheduleId } from "../scheduled/scheduledEdit.ts";
import type { ComposerSlotProps } from "../ThreadPanel.tsx";
import { keepCaret } from "../useWritingOn.ts";
import { AiButton } from "./ai/AiButton.tsx";
import { BarButtons } from "./BarButtons.tsx";
import { buttonsAfterField, buttonsBeforeField } from "./composerButtons.ts";
import type { ComposerFacts } from "./composerFacts.ts";
import { ComposerInput } from "./ComposerInput.tsx";
import { composerView, RESTING_COMPOSER } from "./composerView.ts";
import { DropZone } from "./files/DropZone.tsx";
import { DraftMediaComposer } from "./files/mediaComposer.ts";
import "./ComposerArea.css";

// Most such chats have no keyboard, so a failure to ask for one is not shown.
const BotComposer = lazyExtra(async () => (await import("../bots/BotComposer.tsx")).BotComposer);
const DraftCargo = lazyView(async () => (await import("./DraftCargo.tsx")).DraftCargo, null, lineFailure);
const ComposerNotices = lazyView(
  async () => (await import("./ComposerNotices.tsx")).ComposerNotices,
  null,
  lineFailure,
);
const barRoom = <div className="composerReply" />;
const EditBar = lazyView(async () => (await import("./ComposerBars.tsx")).EditBar, barRoom, lineFailure);
const ReplyBar = lazyView(async () => (await import("./ComposerBars.tsx")).ReplyBar, barRoom, lineFailure);
const DraftAiEditor = lazyMenu(
  async () => (await import("./ai/DraftAiEditor.tsx")).DraftAiEditor,
  "Не удалось открыть ИИ-редактор",
  AiTypedAhead,
);
const PollComposerDialog = lazyMenu(
  async () => (await import("../../composer/polls/PollComposerDialog.tsx")).PollComposerDialog,
  "Не удалось открыть окно",
  OpeningDialog,
);
const RecordingBar = lazyMenu(
  async () => (await import("../../composer/voice/RecordingBar.tsx")).RecordingBar,
  "Не удалось начать запись",
);

/** The writing end of the thread. */
export const ComposerArea = memo(function ComposerArea({ followAfterSend, onJumpToMessage }: ComposerSlotProps) {
  const app = useApp();
  const { drafts, scheduling, sending } = app.do;
  const view = app.slice(composerView);
  const { ai, isMediaComposerOpen, isPollComposerOpen, isMakingPost, composerProblem, needsReview, botPlaceholder } =
    useSlice(composerView, (state) => state);
  const conversation = useOpenConversation();
  const hasBots = useHasBots(conversation);
  const draft = useSlice(composerState, (state) => state);
  const { composerReplyTarget, composerEditingMessageId, composerFiles, pendingForwardDraft } = draft;
  const isEditing = composerEditingMessageId !== "";
  const editedMessage = useSlice(openConversation, ({ openWindow }) =>
    isEditing ? (openWindow.messages.findLast(({ id }) => id === composerEditingMessageId) ?? null) : null,
  );

  const hasAttachments = composerFiles.length > 0 || draft.composerExistingAttachments.length > 0;
  const mode = composerMode(app);
  const hasCargo = hasAttachments || draft.composerSticker !== null || mode === "forward";
  const conversationId = draft.composerDraftConversationId;
  const hasRecording = useIsRecording(conversationId);
  const facts: ComposerFacts = {
    conversation,
    conversationId,
    enabled: canSendInConversation(conversation),
    mode,
    isScheduled: editedScheduleId(composerEditingMessageId) !== "",
    hasContent: draft.composerHasText || hasCargo,
    // An edit and a forward need the field, and the bar is there again afterwards.
    isRecording: hasRecording && mode === "compose",
  };
  const { enabled, isScheduled, hasContent, isRecording } = facts;
  // The right to write here has gone in the middle of it.
  const isStuck = !enabled && conversation !== undefined && (hasContent || isRecording);
  const isChannelReader = !enabled && !isStuck && conversation?.type === "channel";
  const showsMediaComposer = isMediaComposerOpen && enabled && mode === "compose" && composerFiles.length > 0;
  const hasNotice =
    isStuck ||
    draft.draftStorageError ||
    draft.draftStorageWarning ||
    composerProblem ||
    draft.unsavedEditIds.length > 0;
  const canSend = enabled && hasContent && !isMakingPost;
  useResets(facts, isMediaComposerOpen && !showsMediaComposer);

  function send() {
    void sending.sendComposerMessage();
    followAfterSend();
  }

  function submitComposer() {
    if (!canSend) return;
    view.set({ composerProblem: "" });
    if (isScheduled) void scheduling.saveScheduleEdit();
    else if (isEditing) void sending.editMessage();
    // There an unreadable photo can be taken out, or sent as a file.
    else if (needsReview) view.set({ isMediaComposerOpen: true });
    else send();
  }

  return (
    <>
      {hasNotice && <ComposerNotices isReviewing={showsMediaComposer} isStuck={isStuck} />}
      {ai && ai.conversationId === conversationId && (
        <DraftAiEditor
          key={`${conversationId} ${ai.source}`}
          facts={facts}
          opened={ai}
          onClose={() => view.set({ ai: null })}
        />
      )}
      {isChannelReader && (
        <p className="composer composer-off composerNote">Подписчики читают канал без права публикации</p>
      )}
      {/* Hidden, not removed: a look into a channel must not cost a new editor. */}
      <div
        className={classNames(
          "composer",
          !enabled && "composer-off",
          draft.composerHasText && mode === "compose" && "composer-writing",
        )}
        hidden={isChannelReader}
        onMouseDown={keepCaret}
      >
        {isEditing && (
          <EditBar
            facts={facts}
            hasText={draft.composerHasText}
            message={editedMessage}
            onJumpToMessage={onJumpToMessage}
          />
        )}
        {composerReplyTarget && <ReplyBar target={composerReplyTarget} onJumpToMessage={onJumpToMessage} />}
        {(hasCargo || pendingForwardDraft) && <DraftCargo editedMessage={editedMessage} />}
        {isRecording && (
          <div className="composerBar">
            <RecordingBar isInComposer onSent={followAfterSend} onClose={() => closeVoiceNote(app)} />
          </div>
        )}
        <div className="composerBar" hidden={isRecording}>
          <BarButtons buttons={buttonsBeforeField} facts={facts} onSent={followAfterSend} />
          {showsMediaComposer ? (
            <div className="composerField" />
          ) : (
            <ComposerInput
              facts={facts}
              // Of a large group only some members are known, and a silent bot may be among the others.
              hasBots={hasBots || conversation?.type === "group"}
              placeholder={composerPlaceholder(mode, hasAttachments, botPlaceholder)}
              onSubmit={submitComposer}
            />
          )}
          {mode === "compose" && <AiButton facts={facts} />}
          <BarButtons buttons={buttonsAfterField} facts={facts} onSent={followAfterSend} />
          {(hasContent || isEditing) && (
            <IconButton
              variant="speak"
              icon={isEditing ? CheckGlyph : SendGlyph}
              label={isEditing ? "Сохранить изменения" : "Отправить"}
              title={isEditing ? "Сохранить" : "Отправить"}
              disabled={!canSend}
              // The focus, and with it a phone's keyboard, stays in the field.
              onMouseDown={(event) => event.preventDefault()}
              // The second half of a double press would send what has come into the field since: the former draft, say.
              onClick={({ detail }) => {
                if (detail < 2) submitComposer();
                drafts.focusComposer();
              }}
            />
          )}
        </div>
      </div>
      {hasBots && conversationId && <BotComposer key={conversationId} facts={facts} onSent={followAfterSend} />}
      {showsMediaComposer && (
        <DraftMediaComposer
          facts={facts}
          files={composerFiles}
          onSend={send}
          onClose={() => view.set({ isMediaComposerOpen: false })}
        />
      )}
      {isPollComposerOpen && (
        <PollComposerDialog
          key={`poll ${conversationId}`}
          conversationId={conversationId}
          onSent={followAfterSend}
          onClose={() => view.set({ isPollComposerOpen: false })}
        />
      )}
      <DropZone zone=".threadStage" conversationId={enabled ? conversationId : ""} mode={mode} />
    </>
  );
});

/** The editor is no dialog: the page would flash if it went dark until its code is there. */
function AiTypedAhead() {
  useTypedAhead(".aiEditor");
  return null;
}

function composerPlaceholder(mode: ComposerFacts["mode"], hasAttachments: boolean, botPlaceholder: string): string {
  if (mode === "forward") return "Добавить комментарий…";
  return mode === "edit" && hasAttachments ? "Подпись к вложениям…" : botPlaceholder || "Напишите сообщение";
}

/** The composer stays mounted from chat to chat, but what is open in it does not. */
function useResets(facts: ComposerFacts, hasNothingToReview: boolean) {
  const { conversationId, enabled, mode, isScheduled, isRecording } = facts;
  const app = useApp();
  const view = app.slice(composerView);
  const opening = useSlice(openConversation, (state) => state.openWindow.generation);
  useLayoutEffect(() => () => view.set(RESTING_COMPOSER), [view, conversationId, enabled]);
  // The window of scheduled messages leads into such an edit and out of it.
  const work = isScheduled ? "compose" : mode;
  useLayoutEffect(() => () => view.set({ openPanel: "" }), [view, opening, work]);
  // At once: while its bar is still loading, something may cover the composer.
  useLayoutEffect(() => {
    showRecordingBar(app, isRecording);
    return () => showRecordingBar(app, false);
  }, [app, isRecording]);
  useLayoutEffect(() => {
    if (hasNothingToReview) view.set({ isMediaComposerOpen: false });
  }, [view, hasNothingToReview]);
}
