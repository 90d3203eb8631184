import { memo, useLayoutEffect } from "react";
import { canSendInConversation } from "../../conversations/display/conversationTexts.ts";
import { composerState } from "../../conversations/drafts/composerState.ts";
import { openConversation } from "../../conversations/history/openConversation.ts";
import { useOpenConversation } from "../../conversations/list/listViews.ts";
import { lineFailure } from "../../frame/layout/FailureBoundary.tsx";
import { lazyMenu } from "../../frame/layout/lazyMenu.tsx";
import { lazyView } from "../../frame/layout/lazyView.tsx";
import { classNames } from "../../look/classNames.ts";
import { TextButton } from "../../look/controls/Button.tsx";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { CheckGlyph, SendGlyph } from "../../look/icons/firstGlyphs.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import { useHasBots } from "../bots/useHasBots.ts";
import type { ComposerSlotProps } from "../ThreadPanel.tsx";
import { AiButton } from "./ai/AiButton.tsx";
import { BarButtons } from "./BarButtons.tsx";
import { EditBar, ReplyBar } from "./ComposerBars.tsx";
import { buttonsAfterField, buttonsBeforeField } from "./composerButtons.ts";
import type { ComposerFacts } from "./composerFacts.ts";
import { ComposerInput } from "./ComposerInput.tsx";
import { ComposerProblem } from "./ComposerProblem.tsx";
import { composerView, RESTING_COMPOSER } from "./composerView.ts";
import { DropZone } from "./files/DropZone.tsx";
import { UnsavedEdits } from "./UnsavedEdits.tsx";
import "./ComposerArea.css";

// Most such chats have no keyboard, so a failure to ask for one is not shown.
const BotComposer = lazyView(
  async () => (await import("../bots/BotComposer.tsx")).BotComposer,
  null,
  () => null,
);
const DraftCargo = lazyView(async () => (await import("./DraftCargo.tsx")).DraftCargo, null, lineFailure);
const DraftMediaComposer = lazyMenu(
  async () => (await import("./files/DraftMediaComposer.tsx")).DraftMediaComposer,
  "Не удалось открыть редактор",
);
const DraftAiEditor = lazyMenu<{ facts: ComposerFacts; source: string; onClose(): void }>(
  async () => (await import("./ai/DraftAiEditor.tsx")).DraftAiEditor,
  "Не удалось открыть ИИ-редактор",
);
const PollComposerDialog = lazyMenu(
  async () => (await import("../../composer/polls/PollComposerDialog.tsx")).PollComposerDialog,
  "Не удалось открыть окно",
);
const VoiceRecording = lazyMenu(
  async () => (await import("./VoiceRecording.tsx")).VoiceRecording,
  "Не удалось начать запись",
);

/** The writing end of the thread. */
export const ComposerArea = memo(function ComposerArea({ followAfterSend, onJumpToMessage }: ComposerSlotProps) {
  const app = useApp();
  const { drafts, sending } = app.do;
  const view = app.slice(composerView);
  const { isRecording, isMediaComposerOpen, isPollComposerOpen, hasUnreadablePhoto, botPlaceholder } = useSlice(
    composerView,
    (state) => state,
  );
  const aiSource = useSlice(composerView, (state) => state.aiSource);
  const conversation = useOpenConversation();
  const hasBots = useHasBots(conversation);
  const draft = useSlice(composerState, (state) => state);
  const { composerReplyTarget, composerEditingMessageId, composerFiles, pendingForwardDraft } = draft;
  const isEditing = composerEditingMessageId !== "";
  const editedMessage = useSlice(openConversation, ({ openWindow }) =>
    isEditing ? (openWindow.messages.findLast(({ id }) => id === composerEditingMessageId) ?? null) : null,
  );

  const hasAttachments = composerFiles.length > 0 || draft.composerExistingAttachments.length > 0;
  const hasCargo = hasAttachments || draft.composerSticker !== null || pendingForwardDraft !== null;
  const facts: ComposerFacts = {
    conversation,
    conversationId: draft.composerDraftConversationId,
    enabled: canSendInConversation(conversation),
    mode: pendingForwardDraft ? "forward" : isEditing ? "edit" : "compose",
    hasContent: draft.composerHasText || hasCargo,
  };
  const { conversationId, enabled, mode, hasContent } = facts;
  const isChannelReader = !enabled && conversation?.type === "channel";
  const takesFiles = enabled && mode === "compose";
  const showsMediaComposer = isMediaComposerOpen && takesFiles && composerFiles.length > 0;
  const canSend = enabled && hasContent && !pendingForwardDraft?.sending;
  useResets(facts, isMediaComposerOpen && !showsMediaComposer);

  function send() {
    void sending.sendComposerMessage();
    followAfterSend();
  }

  function submitComposer() {
    if (!canSend) return;
    view.set({ composerProblem: "" });
    if (isEditing) void sending.editMessage();
    // There the photo can be taken out, or sent as a file.
    else if (hasUnreadablePhoto) view.set({ isMediaComposerOpen: true });
    else send();
  }

  return (
    <>
      <div className="composerNotices">
        {draft.draftStorageError && (
          <Banner
            variant="warning"
            action={<TextButton onClick={() => void drafts.retryDraftStorage()}>Повторить</TextButton>}
          >
            {draft.draftStorageError}
          </Banner>
        )}
        {draft.draftStorageWarning && (
          <Banner
            variant="warning"
            action={
              <TextButton onClick={() => app.slice(composerState).set({ draftStorageWarning: "" })}>Понятно</TextButton>
            }
          >
            {draft.draftStorageWarning}
          </Banner>
        )}
        <UnsavedEdits />
        {!showsMediaComposer && <ComposerProblem />}
      </div>
      {aiSource !== null && (
        <DraftAiEditor facts={facts} source={aiSource} onClose={() => view.set({ aiSource: null, isAiOpen: false })} />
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
      >
        {isEditing && (
          <EditBar message={editedMessage} onJumpToMessage={onJumpToMessage}>
            {draft.composerHasText && <AiButton facts={facts} />}
          </EditBar>
        )}
        {composerReplyTarget && <ReplyBar target={composerReplyTarget} onJumpToMessage={onJumpToMessage} />}
        {hasCargo && <DraftCargo editedMessage={editedMessage} />}
        {isRecording && (
          <div className="composerBar">
            <VoiceRecording
              conversationId={conversationId}
              onSent={followAfterSend}
              onClose={() => view.set({ isRecording: false })}
            />
          </div>
        )}
        <div className="composerBar" hidden={isRecording}>
          <BarButtons buttons={buttonsBeforeField} facts={facts} onSent={followAfterSend} />
          {showsMediaComposer ? (
            <div className="composerField" />
          ) : (
            <ComposerInput
              facts={facts}
              hasBots={hasBots}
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
              busy={pendingForwardDraft?.sending}
              disabled={!canSend}
              // The focus, and with it a phone's keyboard, stays in the field.
              onMouseDown={(event) => event.preventDefault()}
              onClick={() => {
                submitComposer();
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
          key={conversationId}
          conversationId={conversationId}
          onSent={followAfterSend}
          onClose={() => view.set({ isPollComposerOpen: false })}
        />
      )}
      <DropZone zone=".threadStage" conversationId={takesFiles ? conversationId : ""} />
    </>
  );
});

function composerPlaceholder(mode: ComposerFacts["mode"], hasAttachments: boolean, botPlaceholder: string): string {
  if (mode === "forward") return "Добавить комментарий…";
  return mode === "edit" && hasAttachments ? "Подпись к вложениям…" : botPlaceholder || "Напишите сообщение";
}

/** The composer stays mounted from chat to chat, but what is open in it does not. A recording is discarded. */
function useResets({ conversationId, enabled, mode }: ComposerFacts, hasNothingToReview: boolean) {
  const view = useApp().slice(composerView);
  const opening = useSlice(openConversation, (state) => state.openWindow.generation);
  useLayoutEffect(() => () => view.set(RESTING_COMPOSER), [view, conversationId, enabled]);
  // Opening the same chat again, as a notification does, must not cost a post that is being drafted.
  useLayoutEffect(() => () => view.set({ openPanel: "", isRecording: false }), [view, opening]);
  useLayoutEffect(() => () => view.set({ openPanel: "" }), [view, mode]);
  useLayoutEffect(() => {
    if (hasNothingToReview) view.set({ isMediaComposerOpen: false });
  }, [view, hasNothingToReview]);
}
